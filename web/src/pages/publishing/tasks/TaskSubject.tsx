import type { PublishTaskRecord } from '../../../contracts/publishing/publishing-task.ts'
import { platformDisplayName } from '../../../domain/platform-catalogue.ts'

/** Tells at the top of a dialog which task it is about. */
export function TaskSubject({ task }: { task: PublishTaskRecord }) {
  return (
    <div className="wrap-anywhere">
      <b>{task.title}</b>
      <p className="dense soft">{`${platformDisplayName(task.platformKey)} · ${task.accountName}`}</p>
    </div>
  )
}
