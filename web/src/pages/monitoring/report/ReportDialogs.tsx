import { ConsoleApi } from '../../../api/index.ts'
import type {
  MonitorResultRow,
  MonitorTask,
} from '../../../contracts/monitoring/monitor-records.ts'
import { monitorShareUrl } from '../../../session/share-links.ts'
import type { useAction } from '../../../ui/hooks/use-action.ts'
import type { Resource } from '../../../ui/hooks/use-resource.ts'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { BrandEditDialog } from '../shared/BrandEditDialog.tsx'
import { ShareLinkDialog } from '../shared/report/ShareLinkDialog.tsx'
import type { TaskReport } from './load-task-report.ts'
import type { RowsDialog } from './ResultGroupCard.tsx'
import { CitationsDialog, CompetitorsDialog, DeleteDialog } from './row-dialogs.tsx'

export type ReportDialog =
  | { kind: 'share' }
  | { kind: 'edit' }
  | { kind: RowsDialog; rows: MonitorResultRow[] }

interface ReportDialogsProps {
  dialog: ReportDialog
  task: MonitorTask
  action: ReturnType<typeof useAction>
  reading: Pick<Resource<TaskReport>, 'error' | 'locked' | 'reload'>
  onChange: (dialog: ReportDialog | undefined) => void
}

/** The report's open dialog, with what it writes. */
export function ReportDialogs({ dialog, task, action, reading, onChange }: ReportDialogsProps) {
  const { locked, reload } = reading
  const onClose = () => onChange(undefined)
  const frame = { message: <InlineMessage {...action.message} />, busy: action.busy, onClose }

  const finish = () => {
    onClose()
    reload()
  }
  const deleteCitation = (id: string) =>
    void action.run('删除引用源失败', async (step) => {
      await step(() => ConsoleApi.deleteMonitorCitation(task.id, id))
      finish()
    })

  const deleteRows = (rows: MonitorResultRow[]) =>
    void action.run('删除失败，请刷新后重试', async (step) => {
      try {
        await step(async (next) => {
          for (const [index, { id }] of rows.entries()) {
            await next(() => ConsoleApi.deleteMonitorResult(task.id, id))
            // After a failure the next press goes on with those that are left.
            const left = rows.slice(index + 1)
            onChange(left.length > 0 ? { kind: 'delete', rows: left } : undefined)
          }
        })
      } finally {
        reload()
      }
    })

  if (dialog.kind === 'share') {
    return (
      <ShareLinkDialog
        title="分享报告"
        explanation="凭链接即可只读打开这份报告，无需登录；对方看不到任何操作入口。撤销后旧链接立即失效。"
        read={() => ConsoleApi.monitorShare(task.id)}
        create={() => ConsoleApi.createMonitorShare(task.id)}
        revoke={() => ConsoleApi.revokeMonitorShare(task.id)}
        urlOf={monitorShareUrl}
        onClose={onClose}
      />
    )
  }
  if (dialog.kind === 'edit') {
    return (
      <BrandEditDialog
        task={task}
        note="保存后历史回执落库的是否提及标记保持原样；列表/详情展示按新品牌名匹配并重算展示提及。在途作业不取消。"
        tasks={reading}
        onSaved={finish}
        onClose={onClose}
      />
    )
  }
  const { kind, rows } = dialog
  if (kind === 'delete')
    return (
      <DeleteDialog {...frame} rows={rows} locked={locked} onConfirm={() => deleteRows(rows)} />
    )
  if (kind === 'competitors') return <CompetitorsDialog {...frame} rows={rows} />
  return <CitationsDialog {...frame} rows={rows} locked={locked} onDelete={deleteCitation} />
}
