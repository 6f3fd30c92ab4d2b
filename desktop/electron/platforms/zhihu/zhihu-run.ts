import type { LoadedContent } from '../../publishing/content/prepared-content.ts'
import type { AdapterRun } from '../kit/adapter-run.ts'
import type { ContentSpec } from '../kit/common-commands.ts'
import type { ZhihuWindow } from './zhihu-window.ts'

export interface ZhihuShape {
  key: 'zhihu'
  content: LoadedContent
  spec: ContentSpec
  browser: ZhihuWindow
}

export type ZhihuRun = AdapterRun<ZhihuShape>
