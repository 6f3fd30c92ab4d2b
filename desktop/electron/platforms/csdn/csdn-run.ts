import type { LoadedContent } from '../../publishing/content/prepared-content.ts'
import type { AdapterRun } from '../kit/adapter-run.ts'
import type { CsdnSpec } from './csdn-commands.ts'
import type { CsdnWindow } from './csdn-window.ts'

export type CsdnContent = LoadedContent & { markdown: string }

export interface CsdnShape {
  key: 'csdn'
  content: CsdnContent
  spec: CsdnSpec
  browser: CsdnWindow
}

export type CsdnRun = AdapterRun<CsdnShape>
