import type { AdapterRun } from '../kit/adapter-run.ts'
import type { StagedShape } from '../kit/staged/staged-platform.ts'
import type { BaijiahaoWindow } from './baijiahao-window.ts'

export interface BaijiahaoShape extends StagedShape {
  key: 'baijiahao'
  browser: BaijiahaoWindow
}

export type BaijiahaoRun = AdapterRun<BaijiahaoShape>
