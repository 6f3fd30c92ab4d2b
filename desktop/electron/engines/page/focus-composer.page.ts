import type { MonitorRuntime } from '../page-contract.ts'
import { focusComposer } from './controls/composer.ts'
import { currentDialect } from './current-dialect.ts'

export default function focusOwnComposer(runtime: MonitorRuntime): Promise<void> {
  return focusComposer(runtime, currentDialect())
}
