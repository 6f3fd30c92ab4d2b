import type { ReactNode } from 'react'
import { Button } from '../../../ui/controls/Button.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { AccountDialog, type DialogEnds } from './AccountDialog.tsx'
import type { MoneyRequest } from './use-money-request.ts'

interface MoneyDialogProps extends DialogEnds {
  title: string
  money: MoneyRequest
  post: (requestId: string) => Promise<unknown>
  /** What the dialog does, as in "确认充值". */
  verb: string
  /** What it moves now: "10 算力". */
  amount: string
  /** What it may not send anew. A request without an answer can always be repeated. */
  disabled: boolean
  danger?: boolean
  /** What the account has, as the list says it now: "当前余额 106". */
  balance: string
  failure: string
  children: ReactNode
}

/** Moves money once for each time that the user means it, whatever became of the answers. */
export function MoneyDialog(props: MoneyDialogProps) {
  const { money, post, verb, amount, disabled, danger, balance, touches, onDone, ...dialog } = props
  const { isRepetition, news } = money
  const isUnread = touches.some(({ locked }) => locked)
  const readAgain = () => {
    for (const { reload } of touches) reload()
  }

  const notes = {
    repetition: (
      <Note tone="warning">再次确认同样的内容，只会核对此前结果未确认的那一笔，不会重复执行。</Note>
    ),
    doubt: (
      <Note tone="warning">
        此前有一笔的结果尚未确认。请先核对当前余额，再决定是否提交现在这一笔。
      </Note>
    ),
    settled: (
      <Note tone="success" role="status">
        {`这一笔只${verb}了一次`}
        {!isUnread && `，${balance}`}
        {touches.some(({ error }) => error) && (
          <Button small icon="refresh-cw" onClick={readAgain}>
            重新读取
          </Button>
        )}
      </Note>
    ),
  }
  return (
    <AccountDialog
      width={460}
      send={(step) => money.send(step, post)}
      note={news && notes[news]}
      button={{
        label: `${news === 'settled' ? '再' : '确认'}${verb} ${amount}`,
        running: `${verb}中...`,
        danger,
        disabled: !isRepetition && (disabled || isUnread),
      }}
      touches={touches}
      onDone={(isMeant) => (isMeant ? onDone() : readAgain())}
      {...dialog}
    />
  )
}
