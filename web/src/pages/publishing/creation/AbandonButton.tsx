import { Button, type ButtonProps } from '../../../ui/controls/Button.tsx'
import { useConfirm } from '../../../ui/dialogs/ConfirmDialog.tsx'
import type { Workspace } from '../workspace/use-workspace.ts'

/** Lets go of a creation whose outcome is unknown. Whatever it has made stays. */
export function AbandonButton({
  workspace,
  ...props
}: { workspace: Workspace } & Pick<ButtonProps, 'small' | 'disabled'>) {
  const { confirm, dialog } = useConfirm()
  const abandon = async () => {
    const message = '请先查看发布记录，确认上次请求是否已成功。放弃当前重试？'
    if (!(await confirm({ message, danger: true }))) return
    workspace.creation.keep(undefined)
    workspace.actions.dismiss()
    workspace.open(undefined)
    workspace.refresh()
  }
  return (
    <>
      <Button kind="danger" soft onClick={() => void abandon()} {...props}>
        放弃重试
      </Button>
      {dialog}
    </>
  )
}
