import type { ReactNode } from 'react'
import { PlatformCatalogue } from '../../domain/platform-catalogue.ts'
import { CheckBox } from '../../ui/controls/CheckBox.tsx'
import { groupSelectionState, toggleGroupSelection } from '../../ui/lists/group-selection.ts'
import type { AccountIdentity } from './account-tasks.ts'

interface AccountChoiceProps<Account> {
  accounts: readonly Account[]
  selected: readonly string[]
  onChange: (selected: string[]) => void
  label: (account: Account) => ReactNode
  /** An account that isn't can still be taken out of the selection. */
  isSelectable?: (account: Account) => boolean
  /** Only single accounts can be ticked, not all of a platform. */
  singly?: boolean
}

/** Accounts to tick, one line for each platform that has any. */
export function AccountChoice<Account extends AccountIdentity>({
  accounts,
  selected,
  onChange,
  label,
  isSelectable = () => true,
  singly = false,
}: AccountChoiceProps<Account>) {
  if (accounts.length === 0) return null
  return (
    <div className="grid divide-y divide-line rounded-lg border border-line">
      {PlatformCatalogue.map(({ key, name }) => {
        const members = accounts.filter(({ platformKey }) => platformKey === key)
        if (members.length === 0) return null
        const selectable = members.filter(isSelectable).map(({ id }) => id)
        const state = groupSelectionState(selected, selectable)
        return (
          <div key={key} className="flex items-start gap-3 px-3 py-1.5">
            <CheckBox
              className="w-32 flex-none font-semibold"
              aria-label={`选择${name}全部账号`}
              checked={state === 'all'}
              mixed={state === 'partial'}
              disabled={singly || selectable.length === 0}
              onChange={() => onChange(toggleGroupSelection(selected, selectable))}
            >
              {name}
            </CheckBox>
            <div className="flex min-w-0 flex-wrap gap-x-5 gap-y-1 wrap-anywhere">
              {members.map((account) => (
                <CheckBox
                  key={account.id}
                  checked={selected.includes(account.id)}
                  disabled={!isSelectable(account) && !selected.includes(account.id)}
                  onChange={() => onChange(toggleGroupSelection(selected, [account.id]))}
                >
                  <span>{label(account)}</span>
                </CheckBox>
              ))}
            </div>
          </div>
        )
      })}
    </div>
  )
}
