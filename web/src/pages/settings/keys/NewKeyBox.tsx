import { Button } from '../../../ui/controls/Button.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { useCopied } from '../../../ui/hooks/use-copied.ts'
import { COPIED_MS, COPY_FAILURE, type KeyTexts } from './key-texts.ts'

interface NewKeyBoxProps {
  fullKey: string
  texts: KeyTexts
  onClose: () => void
}

/** The only place where a full key is ever seen. */
export function NewKeyBox({ fullKey, texts, onClose }: NewKeyBoxProps) {
  const { copied, copy } = useCopied(COPIED_MS)
  return (
    <Note tone="success" role="group" aria-label="新建 API Key">
      <div className="grid gap-2">
        <b>{texts.shownOnce}</b>
        <code className="wrap-anywhere select-all">{fullKey}</code>
        <div className="vyr-actions">
          <Button small icon="copy" onClick={() => copy(fullKey)}>
            {copied?.ok ? '已复制' : texts.copy}
          </Button>
          <Button small kind="quiet" onClick={onClose}>
            已保存，关闭完整 Key
          </Button>
        </div>
        {copied?.ok === false && <InlineMessage ok={false} text={COPY_FAILURE} />}
      </div>
    </Note>
  )
}
