import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import type { AccountDirectory } from '../../../contracts/accounts/account-directory.ts'
import {
  userDisplayName,
  type Role,
  type UserRecord,
} from '../../../contracts/accounts/user-record.ts'
import { CreditDetailsDialog } from '../../../features/funds/ledger/CreditLedger.tsx'
import { MediaDetailsDialog } from '../../../features/funds/ledger/MediaLedger.tsx'
import { getSessionToken, getSessionUser } from '../../../session/session-store.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { useSessionIdentity } from '../../../ui/hooks/session-identity.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { AccountFundsEditor, type FundsTarget } from '../funds-editor/AccountFundsEditor.tsx'
import { useFundsJournal } from '../funds-editor/use-funds-journal.ts'
import { LoginGroupEditor } from '../login-group/LoginGroupEditor.tsx'
import { StickyMessage } from '../shared/StickyMessage.tsx'
import { AccountForm } from './AccountForm.tsx'
import { DirectoryCard, RoleCards } from './DirectoryCard.tsx'
import type { DirectoryAction } from './DirectoryTable.tsx'
import { ModelMarkTools } from './ModelMarkTools.tsx'
import { useDirectoryWrites } from './use-directory-writes.ts'

const UNREAD: AccountDirectory = { accounts: [], parents: [], creatableRoles: [] }

export function AccountCenterPage() {
  const identity = useSessionIdentity()
  const actor = getSessionUser()
  return actor && getSessionToken() ? <AccountConsole key={identity} actor={actor} /> : null
}

function AccountConsole({ actor }: { actor: UserRecord }) {
  const source = useResource('account directory', ConsoleApi.accountDirectory, {
    failure: '账号目录加载失败，请重试',
  })
  const directory = source.data ?? UNREAD
  const [role, setRole] = useState<Role>()
  const [form, setForm] = useState<{ account?: UserRecord }>()
  const [loginUser, setLoginUser] = useState<UserRecord>()
  const [fundsTarget, setFundsTarget] = useState<FundsTarget>()
  const [ledger, setLedger] = useState<{ asset: 'credit' | 'media'; account: UserRecord }>()
  const writes = useDirectoryWrites(source, () => setForm(undefined))
  const funds = useFundsJournal(actor.id)

  // An operation that the tab has kept opens the editor by itself, and nothing else is done meanwhile.
  const fundsActive = Boolean(fundsTarget || funds.view.record || funds.error)
  const locked = writes.busy || fundsActive || source.locked

  const showForm = (shown?: { account?: UserRecord }) => {
    writes.dismiss()
    setForm(shown)
  }
  const actOn = (action: DirectoryAction, account: UserRecord) => {
    if (action === 'edit') return showForm({ account })
    if (action === 'status') return void writes.toggleAccountStatus(account)
    if (action === 'credit' || action === 'media') return setLedger({ asset: action, account })
    showForm(undefined)
    return action === 'funds' ? setFundsTarget(account) : setLoginUser(account)
  }

  const LedgerDialog = ledger?.asset === 'credit' ? CreditDetailsDialog : MediaDetailsDialog
  const filter = { directory, role, onRoleChange: setRole }
  return (
    <>
      <PageHeader
        topic="平台运营"
        title="账号中心"
        description="统一管理系统管理员、渠道和业务账号。"
        actions={
          <Button
            kind="primary"
            icon="plus"
            disabled={locked || directory.creatableRoles.length === 0}
            onClick={() => showForm({})}
          >
            创建账号
          </Button>
        }
      />
      <RoleCards {...filter} />
      {source.error && source.data && writes.message.ok ? (
        <StickyMessage text={source.error} ok={false} />
      ) : (
        <StickyMessage {...writes.message} />
      )}
      {fundsActive && (
        <AccountFundsEditor
          actor={actor}
          funds={funds}
          requested={fundsTarget}
          onTargetChange={setFundsTarget}
          directory={source}
        />
      )}
      {loginUser && (
        <LoginGroupEditor
          key={loginUser.id}
          webUser={loginUser}
          accounts={directory.accounts}
          directory={source}
          onClose={() => setLoginUser(undefined)}
        />
      )}
      {form && (
        <AccountForm
          key={`form ${form.account?.id}`}
          directory={directory}
          account={form.account}
          role={role ?? directory.creatableRoles[0] ?? 'user'}
          saving={writes.busy}
          onSave={(values, changes) => void writes.saveAccount(values, changes, form.account)}
          onCancel={() => showForm(undefined)}
        />
      )}
      <DirectoryCard
        {...filter}
        actor={actor}
        source={source}
        locked={locked}
        tools={
          <ModelMarkTools
            directory={directory}
            locked={locked}
            onClear={writes.clearModelMarksInScope}
          />
        }
        onAction={actOn}
      />
      {ledger && (
        <LedgerDialog
          target={{ id: ledger.account.id, username: userDisplayName(ledger.account) }}
          onClose={() => setLedger(undefined)}
        />
      )}
      {writes.dialog}
    </>
  )
}
