import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import type { UserRecord } from '../../../contracts/accounts/user-record.ts'
import { asObject, numberOr } from '../../../contracts/readers.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Field, Select } from '../../../ui/controls/Field.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { ModalDialog } from '../../../ui/dialogs/ModalDialog.tsx'
import { Icon } from '../../../ui/Icon.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { isActive } from '../shared/account-list.ts'
import { AccountDialog } from './AccountDialog.tsx'
import { MigratableAccounts, type MigratableAccount } from './MigratableAccounts.tsx'

interface AccountMigrationDialogProps {
  agents: readonly UserRecord[]
  onClose: () => void
  /** The dialog stays open, and tells how many accounts have moved. */
  onSuccess: () => void
}

export function AccountMigrationDialog({
  agents,
  onClose,
  onSuccess,
}: AccountMigrationDialogProps) {
  const [source, setSource] = useState<UserRecord>()
  const [target, setTarget] = useState<UserRecord>()
  const [account, setAccount] = useState<MigratableAccount>()
  const [movedCount, setMovedCount] = useState(0)

  if (movedCount > 0) {
    return (
      <ModalDialog
        title="迁移成功"
        outcome="success"
        width={420}
        closeLabel="关闭"
        onClose={onClose}
      >
        <p className="vyr-feedback-message">共更新 {movedCount} 个账号的代理商归属。</p>
        <div className="vyr-feedback-actions">
          <Button data-autofocus kind="primary" onClick={onClose}>
            完成
          </Button>
        </div>
      </ModalDialog>
    )
  }

  const chooseSource = (agent?: UserRecord) => {
    setSource(agent)
    setAccount(undefined)
    if (agent && agent.id === target?.id) setTarget(undefined)
  }
  const isComplete = source && target && account
  const send = async () =>
    isComplete &&
    ConsoleApi.migrateManagedAccount({
      sourceAgentId: source.id,
      targetAgentId: target.id,
      accountId: account.id,
      accountType: account.accountType,
    })

  return (
    <AccountDialog
      title="账号迁移"
      width={640}
      send={send}
      failure="账号迁移失败"
      button={{ label: '确认迁移', running: '迁移中...', disabled: !isComplete }}
      onClose={onClose}
      onDone={(reply) => {
        setMovedCount(numberOr(asObject(reply).affectedCount, 0) || 1)
        onSuccess()
      }}
    >
      <p className="soft dense">调整账号所属代理商</p>
      <div className="vyr-form-grid">
        <AgentChoice label="来源代理商" agents={agents} chosen={source} onChoose={chooseSource} />
        <AgentChoice
          label="目标代理商"
          agents={agents.filter((agent) => isActive(agent) && agent.id !== source?.id)}
          chosen={target}
          disabled={!source}
          onChoose={setTarget}
        />
      </div>
      <MigratableAccounts
        key={source?.id}
        agentId={source?.id}
        chosen={account}
        onChoose={setAccount}
      />
      {isComplete && (
        <div className="dense grid gap-1 wrap-anywhere">
          <p className="vyr-actions">
            <span className="muted">原代理商</span> <b>{source.username}</b>
            <Icon name="arrow-right" size={14} />
            <span className="muted">新代理商</span> <b>{target.username}</b>
          </p>
          <p>
            {account.typeLabel}：{account.username}
          </p>
        </div>
      )}
      {account && <Note tone="warning">迁移后，来源代理商将无法再查看或管理该账号。</Note>}
    </AccountDialog>
  )
}

interface AgentChoiceProps {
  label: string
  agents: readonly UserRecord[]
  chosen?: UserRecord
  disabled?: boolean
  onChoose: (agent?: UserRecord) => void
}

function AgentChoice({ label, agents, chosen, disabled = false, onChoose }: AgentChoiceProps) {
  const [filter, setFilter] = useState('')
  const wanted = filter.trim().toLocaleLowerCase()
  const offered = agents.filter(
    ({ id, username }) => id === chosen?.id || username.toLocaleLowerCase().includes(wanted),
  )
  return (
    <Field label={label}>
      <SearchBox
        compact
        className="w-full"
        placeholder={`筛选${label}`}
        value={filter}
        disabled={disabled}
        onChange={setFilter}
      />
      <Select
        data-autofocus
        value={chosen?.id ?? ''}
        disabled={disabled}
        onChange={(event) => onChoose(agents.find(({ id }) => id === event.target.value))}
      >
        <option value="">请选择{label}</option>
        {offered.map(({ id, username }) => (
          <option key={id} value={id}>
            {username}
          </option>
        ))}
      </Select>
    </Field>
  )
}
