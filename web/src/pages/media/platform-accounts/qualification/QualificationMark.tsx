import { useState } from 'react'
import { Button } from '../../../../ui/controls/Button.tsx'
import { ModalDialog } from '../../../../ui/dialogs/ModalDialog.tsx'
import { Chip } from '../../../../ui/status/Chip.tsx'
import type { AccountRowProps } from '../AccountActions.tsx'
import { qualificationBadge } from './qualification-badge.ts'

/** Whether the platform lets the account publish, or the way to find out. */
export function QualificationMark({ page: { probes }, account }: AccountRowProps) {
  const [explaining, setExplaining] = useState(false)
  const badge = qualificationBadge(account)
  const close = () => setExplaining(false)

  if (probes.isProbing(account)) {
    return (
      <Chip tone="running" data-qualification-probing>
        检测实名…
      </Chip>
    )
  }
  if (!badge) {
    return (
      probes.canProbe(account) && (
        <Button
          small
          data-qualification-probe
          title="检测实名认证与发文资格状态"
          onClick={() => probes.announce(account)}
        >
          检测实名
        </Button>
      )
    )
  }
  if (!badge.blocked) {
    return (
      <Chip
        tone="success"
        icon="shield-check"
        look="bare"
        data-qualification-clear
        title={badge.detail}
      >
        {badge.label}
      </Chip>
    )
  }
  return (
    <>
      <button
        type="button"
        className="flex min-h-6 items-center"
        data-qualification-notice
        title={`${badge.detail}（点击查看详情）`}
        onClick={() => setExplaining(true)}
      >
        <Chip tone="warning">{badge.label}</Chip>
      </button>
      {explaining && (
        <ModalDialog title="账号暂不可发布" width={420} onClose={close}>
          <p className="mb-2 wrap-anywhere">
            使用绑定账号：<b>{account.accountName}</b>
          </p>
          <p className="soft">{badge.detail}</p>
          <div className="vyr-feedback-actions">
            <Button kind="primary" data-autofocus onClick={close}>
              知道了
            </Button>
          </div>
        </ModalDialog>
      )}
    </>
  )
}
