import { useState } from 'react'
import type { AccountDirectory } from '../../../contracts/accounts/account-directory.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Select } from '../../../ui/controls/Field.tsx'
import { hasStrayModelMark } from '../shared/model-marks.ts'
import { AccountOptions } from './AccountFields.tsx'

interface ModelMarkToolsProps {
  directory: AccountDirectory
  locked: boolean
  onClear: (agentId: string) => unknown
}

/** Marks are cleared for one agent at a time, never for everybody. */
export function ModelMarkTools({ directory, locked, onClear }: ModelMarkToolsProps) {
  const [agentId, setAgentId] = useState('')
  const marked = directory.accounts.filter(hasStrayModelMark)
  if (marked.length === 0) return null
  const inScope = marked.filter((account) => agentId === '' || account.agentId === agentId)

  return (
    <>
      <Select
        className="w-40"
        aria-label="清除误标代理商范围"
        value={agentId}
        disabled={locked}
        onChange={(event) => setAgentId(event.target.value)}
      >
        <option value="">选择代理商范围</option>
        <AccountOptions accounts={directory.parents.filter(({ role }) => role === 'agent')} />
      </Select>
      <Button kind="quiet" disabled={locked || agentId === ''} onClick={() => onClear(agentId)}>
        清除独立模型误标 ({inScope.length})
      </Button>
    </>
  )
}
