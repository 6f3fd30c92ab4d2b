import { ConsoleApi } from '../../../api/index.ts'
import type { UserRecord } from '../../../contracts/accounts/user-record.ts'
import { refreshSessionUser } from '../../../features/account/session-refresh.ts'
import type { DialogEnds } from '../dialogs/AccountDialog.tsx'
import { DeleteAccountDialog } from '../dialogs/DeleteAccountDialog.tsx'
import { MediaTransferDialog } from '../dialogs/MediaTransferDialog.tsx'
import { ResetPasswordDialog } from '../dialogs/ResetPasswordDialog.tsx'
import { deleteAccount } from '../shared/account-writes.ts'
import { ACCOUNT_VIEWS, type AccountView, type RowAction } from './account-views.ts'
import { DeductCreditDialog, RechargeDialog, type ExpiryChoice } from './CreditDialogs.tsx'
import { EditAccountDialog } from './EditAccountDialog.tsx'
import { ManagedCreditLedgerDialog } from './ManagedCreditLedgerDialog.tsx'
import { PartnerUsersDialog } from './PartnerUsersDialog.tsx'

export interface OpenRowDialog {
  kind: Exclude<RowAction, 'impersonate' | 'status' | 'website' | 'review'>
  view: AccountView
  account: UserRecord
}

interface ManagedRowDialogProps extends OpenRowDialog, DialogEnds {
  operator: UserRecord
  expiryChoices: readonly ExpiryChoice[]
}

/** The dialog that a button of an account's row has opened, with the request that it sends. */
export function ManagedRowDialog(props: ManagedRowDialogProps) {
  const { kind, view, account, operator, expiryChoices, ...ends } = props
  const { id, username, userCount = 0 } = account
  const { subject, update } = ACCOUNT_VIEWS[view]
  const money = { account, ...ends }
  // The money has come out of the operator's own wallet.
  const onShared = () => {
    void refreshSessionUser()
    ends.onDone()
  }

  switch (kind) {
    case 'edit':
      return <EditAccountDialog operator={operator} view={view} account={account} {...ends} />
    case 'recharge':
      return <RechargeDialog {...money} expiryChoices={expiryChoices} onDone={onShared} />
    case 'deduct':
      return <DeductCreditDialog {...money} />
    case 'media':
      return (
        <MediaTransferDialog
          {...money}
          subjectLabel="账号"
          mine={operator.mediaBalance ?? 0}
          initialAmount={100}
          note="媒体余额用于媒体投稿扣款；投稿失败或拒稿会按订单扣款金额退回。"
          onConfirm={(amount, requestId) => ConsoleApi.mediaTransfer(id, amount, requestId)}
          onDone={onShared}
        />
      )
    case 'password':
      return (
        <ResetPasswordDialog
          subjectLabel={subject}
          username={username}
          onConfirm={(password) => update(id, { password })}
          {...ends}
        />
      )
    case 'delete':
      return (
        <DeleteAccountDialog
          accountType={subject}
          username={username}
          userCount={view === 'partner' ? userCount : undefined}
          onConfirm={(step) =>
            deleteAccount(
              step,
              ACCOUNT_VIEWS[view],
              id,
              view === 'partner' ? ConsoleApi.deletePartner : ConsoleApi.deleteUser,
            )
          }
          {...ends}
        />
      )
    case 'ledger':
      return <ManagedCreditLedgerDialog account={account} onClose={ends.onClose} />
    case 'users':
      return <PartnerUsersDialog partner={account} onClose={ends.onClose} />
  }
}
