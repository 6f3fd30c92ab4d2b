import type { LoadedContent } from '../../publishing/content/prepared-content.ts'
import type { AdapterRun } from '../kit/adapter-run.ts'
import type { SohuSpec } from './sohu-commands.ts'
import type { SohuWindow } from './sohu-window.ts'

export interface SohuShape {
  key: 'sohu'
  content: LoadedContent
  spec: SohuSpec
  browser: SohuWindow
}

export type SohuRun = AdapterRun<SohuShape>
