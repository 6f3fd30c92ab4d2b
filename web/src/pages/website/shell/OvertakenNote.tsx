import { Button } from '../../../ui/controls/Button.tsx'
import { Note } from '../../../ui/status/Note.tsx'

interface OvertakenNoteProps {
  /** From `useVersionedEdit`. */
  edit: {
    isOvertaken: boolean
    showsNewer: boolean
    showNewer: (shown: boolean) => void
    keep: () => void
    drop: () => void
  }
  disabled: boolean
}

/** Somebody else has saved what the user is editing: both can be looked at before one goes. */
export function OvertakenNote({ edit, disabled }: OvertakenNoteProps) {
  const { isOvertaken, showsNewer } = edit
  if (!isOvertaken) return null
  return (
    <Note tone="warning" role="status">
      <p>
        已保存的内容有更新，您的修改尚未保存。
        {showsNewer ? '现在显示的是最新内容。' : '现在显示的是您的修改。'}
      </p>
      <div className="vyr-actions mt-2">
        <Button small aria-pressed={showsNewer} onClick={() => edit.showNewer(!showsNewer)}>
          {showsNewer ? '返回我的修改' : '查看最新内容'}
        </Button>
        <Button small disabled={disabled} onClick={edit.keep}>
          保留我的修改
        </Button>
        <Button small disabled={disabled} onClick={edit.drop}>
          采用最新内容
        </Button>
      </div>
    </Note>
  )
}
