import { ConsoleApi } from '../../../api/index.ts'
import type { UserRecord } from '../../../contracts/accounts/user-record.ts'
import { normalizeAmount } from '../../../contracts/funds/money.ts'
import type { DialogEnds } from '../dialogs/AccountDialog.tsx'
import { DeleteAccountDialog } from '../dialogs/DeleteAccountDialog.tsx'
import { MediaTransferDialog } from '../dialogs/MediaTransferDialog.tsx'
import { ResetPasswordDialog } from '../dialogs/ResetPasswordDialog.tsx'
import { deleteAccount } from '../shared/account-writes.ts'
import { EditAgentDialog } from './AgentForms.tsx'
import { AGENTS } from './agents.ts'

export interface OpenAgentDialog {
  kind: 'edit' | 'password' | 'media' | 'delete'
  agent: UserRecord
}

interface AgentRowDialogProps extends OpenAgentDialog, DialogEnds {
  mediaOn: boolean
}

/** The dialog that a button of an agent's row has opened, with the request that it sends. */
export function AgentRowDialog(props: AgentRowDialogProps) {
  const { kind, agent, mediaOn, ...ends } = props
  const { id, username, userCount = 0 } = agent
  switch (kind) {
    case 'edit':
      return <EditAgentDialog agent={agent} mediaOn={mediaOn} {...ends} />
    case 'password':
      return (
        <ResetPasswordDialog
          subjectLabel="代理商"
          username={username}
          onConfirm={(password) => ConsoleApi.updateAgent(id, { password })}
          {...ends}
        />
      )
    case 'media':
      return (
        <MediaTransferDialog
          subjectLabel="代理商"
          account={agent}
          note="平台划拨会直接增加代理商媒体投放余额。"
          onConfirm={(amount, requestId) =>
            ConsoleApi.accountFundsOperation({
              action: 'media-grant',
              targetId: id,
              amount: normalizeAmount(String(amount)),
              reason: '平台媒体划拨',
              requestId,
            })
          }
          {...ends}
        />
      )
    case 'delete':
      return (
        <DeleteAccountDialog
          accountType="代理商"
          username={username}
          userCount={userCount}
          onConfirm={(step) => deleteAccount(step, AGENTS, id, ConsoleApi.deleteAgent)}
          {...ends}
        />
      )
  }
}
