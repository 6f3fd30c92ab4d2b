import type { LoadedContent } from '../../publishing/content/prepared-content.ts'
import type { AdapterRun } from '../kit/adapter-run.ts'
import type { CtripSpec } from './ctrip-commands.ts'
import type { CtripWindow } from './ctrip-window.ts'

export interface CtripShape {
  key: 'ctrip'
  content: LoadedContent
  spec: CtripSpec
  browser: CtripWindow
}

export type CtripRun = AdapterRun<CtripShape>
