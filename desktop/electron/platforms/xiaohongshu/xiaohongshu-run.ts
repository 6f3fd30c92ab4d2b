import type { LoadedContent } from '../../publishing/content/prepared-content.ts'
import type { AdapterRun } from '../kit/adapter-run.ts'
import type { SourceSpec } from './source/source-commands.ts'
import type { XiaohongshuWindow } from './xiaohongshu-window.ts'

export interface XiaohongshuShape {
  key: 'xiaohongshu'
  content: LoadedContent
  spec: SourceSpec
  browser: XiaohongshuWindow
}

export type XiaohongshuRun = AdapterRun<XiaohongshuShape>
