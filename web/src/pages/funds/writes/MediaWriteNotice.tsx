import {
  ITEM_ACTION_LABELS,
  SUPPLIER_COMMAND_LABELS,
} from '../../../contracts/official-media/labels.ts'
import { dotted } from '../../../domain/text/phrases.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { yuan } from '../media-widgets.tsx'
import type { MediaWrite } from './media-write-journal.ts'
import { OutcomeNote } from './OutcomeNote.tsx'
import type { MediaWriteAttempt } from './write-attempts.ts'

const TITLES = { pending: '操作结果待确认', succeeded: '操作已确认', rejected: '操作未提交' }

const SUCCESSES = {
  submit: '提交成功，请在订单详情查看处理进度。',
  action: '该项处理结果已保存。当前余额请以重新读取的账本为准。',
  supplier_command:
    '供应商指令已提交排队，系统将自动发送并同步最新状态；资金变动仍以供应商最终回执为准。',
}

interface MediaWriteNoticeProps {
  write: MediaWrite
  /** The user has acknowledged the outcome. */
  onContinue?: () => void
}

/** What became of the last media write. */
export function MediaWriteNotice({ write, onContinue }: MediaWriteNoticeProps) {
  const { record, running } = write

  const acknowledge = async () => {
    if (await write.clear()) onContinue?.()
  }

  return (
    <>
      <InlineMessage text={write.error} ok={false} />
      {record && (
        <OutcomeNote
          status={record.status}
          title={running ? '正在核对操作结果…' : TITLES[record.status]}
          subject={amountLine(record.attempt)}
          storageError={write.persistenceError}
          actions={
            record.status === 'pending' ? (
              <Button busy={running} onClick={() => void write.retry()}>
                重试原操作
              </Button>
            ) : (
              <Button onClick={() => void acknowledge()}>已确认，继续</Button>
            )
          }
        >
          {record.status === 'pending' && (
            <>
              <p>{record.uncertain ? record.error : '请求处理中。'}</p>
              <p className="soft">
                请核对同一笔操作；重试会继续原请求，不会重新报价或另建订单。可离开后返回继续核对。
              </p>
              {record.uncertain && record.isRetryRefused && (
                <p>
                  服务没有接受重试，原请求可能从未到达。请先核对订单；确认没有这笔操作后，可在新标签页重新发起（桌面端请重新打开客户端）。
                </p>
              )}
            </>
          )}
          {record.status === 'rejected' && (
            <>
              <p>{record.error}</p>
              <p className="soft">如报价、稿件或订单版本已变化，请刷新后重新确认。</p>
            </>
          )}
          {record.status === 'succeeded' && <p>{SUCCESSES[record.attempt.kind]}</p>}
        </OutcomeNote>
      )}
    </>
  )
}

function amountLine(attempt: MediaWriteAttempt): string {
  if (attempt.kind === 'submit') return `投稿冻结金额 ${yuan(attempt.total)}`
  const label =
    attempt.kind === 'action'
      ? ITEM_ACTION_LABELS[attempt.body.action]
      : SUPPLIER_COMMAND_LABELS[attempt.body.action]
  return dotted(label, yuan(attempt.amount))
}
