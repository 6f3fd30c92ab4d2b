import type { LoadedContent } from '../../publishing/content/prepared-content.ts'
import type { AdapterRun } from '../kit/adapter-run.ts'
import type { ToutiaoSpec } from './toutiao-commands.ts'
import type { ToutiaoWindow } from './toutiao-window.ts'

export interface ToutiaoShape {
  key: 'toutiao'
  content: LoadedContent
  spec: ToutiaoSpec
  browser: ToutiaoWindow
}

export type ToutiaoRun = AdapterRun<ToutiaoShape>
