import { Button } from '../../../ui/controls/Button.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { PlatformName } from './account-marks.tsx'
import { UnbindButton } from './AccountActions.tsx'
import type { AccountsPage } from './use-accounts-page.ts'

/**
 * While one login is damaged the host lists none, and doesn't say which it is. It still opens and
 * removes single accounts, so the service's list is the way out.
 */
export function DamagedLogins({ page }: { page: AccountsPage }) {
  const { list, locked } = page
  return (
    <Card
      className="is-attention"
      title={<span role="alert">{list.damage}</span>}
      description="点「打开发布页」时提示凭证损坏的，就是受影响的账号。解绑该账号后列表即可恢复，再重新添加即可；其他电脑上的账号不会被解绑。"
      actions={
        <Button icon="refresh-cw" disabled={locked} onClick={list.reload}>
          重新读取
        </Button>
      }
    >
      <ul className="vyr-rows">
        {list.bound.map((account) => (
          <li key={account.id} data-platform-row={account.id}>
            <span className="w-36 shrink-0">
              <PlatformName platformKey={account.platformKey} />
            </span>
            <b className="mr-auto min-w-0 wrap-anywhere">{account.accountName}</b>
            <div className="vyr-row-actions">
              <Button
                small
                kind="quiet"
                disabled={locked}
                onClick={() => void page.openPublisher(account)}
              >
                打开发布页
              </Button>
              <UnbindButton page={page} account={account} />
            </div>
          </li>
        ))}
      </ul>
    </Card>
  )
}
