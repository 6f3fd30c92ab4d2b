import type { MonitorRuntime } from '../page-contract.ts'
import { readComposer } from './controls/composer.ts'
import { currentDialect } from './current-dialect.ts'

export default function readOwnComposer(runtime: MonitorRuntime): string | null {
  return readComposer(runtime, currentDialect())
}
