import type { AdapterRun } from '../kit/adapter-run.ts'
import type { StagedShape } from '../kit/staged/staged-platform.ts'
import type { DayuWindow } from './dayu-window.ts'

export interface DayuShape extends StagedShape {
  key: 'dayu'
  browser: DayuWindow
}

export type DayuRun = AdapterRun<DayuShape>
