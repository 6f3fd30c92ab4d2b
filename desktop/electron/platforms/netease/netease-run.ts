import type { LoadedContent } from '../../publishing/content/prepared-content.ts'
import type { AdapterRun } from '../kit/adapter-run.ts'
import type { ContentSpec } from '../kit/common-commands.ts'
import type { NeteaseWindow } from './netease-window.ts'

export interface NeteaseShape {
  key: 'netease'
  content: LoadedContent
  spec: ContentSpec
  browser: NeteaseWindow
}

export type NeteaseRun = AdapterRun<NeteaseShape>
