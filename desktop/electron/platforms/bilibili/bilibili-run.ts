import type { AdapterRun } from '../kit/adapter-run.ts'
import type { StagedShape } from '../kit/staged/staged-platform.ts'
import type { BilibiliWindow } from './bilibili-window.ts'

export interface BilibiliShape extends StagedShape {
  key: 'bilibili'
  browser: BilibiliWindow
}

export type BilibiliRun = AdapterRun<BilibiliShape>
