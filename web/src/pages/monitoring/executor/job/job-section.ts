import type { DesktopJob } from '../desktop-job.ts'
import type { EngineSelection } from '../engine-selection.ts'
import type { Executor } from '../use-executor.ts'

/** What every section of the selected job is given. */
export interface JobSectionProps {
  executor: Executor
  job: DesktopJob
  selection: EngineSelection
}
