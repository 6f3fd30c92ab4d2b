import { Button } from '../controls/Button.tsx'
import { useConfirm } from '../dialogs/ConfirmDialog.tsx'
import { Note } from './Note.tsx'

interface ForgetRequestProps {
  /** Where the user can see whether the request has worked: "作品库". */
  place: string
  disabled?: boolean
  onForget: () => void
}

interface KeptRequestNoteProps extends ForgetRequestProps {
  /** How the last press has ended, unless the page says it elsewhere. */
  reason?: string
  className?: string
}

/** Stands beside a form that `useKeptRequest` holds, with the way out for who doesn't want it again. */
export function KeptRequestNote({ reason, className, ...wayOut }: KeptRequestNoteProps) {
  return (
    <Note tone="warning" role="alert" className={className}>
      <p>{reason || '上次提交的结果尚未确认。'}</p>
      内容保持提交时的样子。再次提交只核对同一次请求，不会重复扣费。
      <ForgetRequest {...wayOut} />
    </Note>
  )
}

/** Frees a form whose paid request may have been carried out, once the user has agreed. */
export function ForgetRequest({ place, disabled, onForget }: ForgetRequestProps) {
  const { confirm, dialog } = useConfirm()
  const giveUp = async () => {
    const isSure = await confirm({
      title: '放弃上次提交？',
      message: `上次提交可能已经生效并扣费，请先到${place}核对。放弃后再次提交会另外计费。`,
      confirmLabel: '放弃并重新填写',
      danger: true,
    })
    if (isSure) onForget()
  }
  return (
    <>
      <Button small kind="quiet" disabled={disabled} onClick={() => void giveUp()}>
        重新填写
      </Button>
      {dialog}
    </>
  )
}
