import type { PublishTaskRecord } from '../../../contracts/publishing/publishing-task.ts'
import type { CreationMode, TitleReset } from '../creation/creation-form.ts'
import type { FullArticle } from '../data/full-reads.ts'
import type { ReviewTarget } from '../review/use-review.ts'
import type { TaskAction } from '../tasks/task-actions.ts'

/**
 * The one dialog that is open. It holds its task as the user saw it, so no poll changes or closes it
 * under their hands, and the service refuses what was decided on a state that has passed.
 */
export type WorkspaceDialog =
  | { kind: 'creation'; mode: CreationMode; titleReset?: TitleReset }
  | { kind: 'article'; article: FullArticle }
  | { kind: 'replace-account' | 'reschedule' | 'manual-result'; task: PublishTaskRecord }
  | { kind: 'recovery'; task: PublishTaskRecord; openImmediately?: boolean }
  | { kind: 'task-action'; task: PublishTaskRecord; action: TaskAction }
  | ({ kind: 'review' } & ReviewTarget)

/** These could cause a second post, so they open only once every task of the user is known. */
export function needsHistory(dialog: WorkspaceDialog | undefined): boolean {
  return ['creation', 'replace-account', 'review'].includes(dialog?.kind ?? '')
}
