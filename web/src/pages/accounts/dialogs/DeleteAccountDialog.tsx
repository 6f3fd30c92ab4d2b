import type { Step } from '../../../session/session-scope.ts'
import { Fact, Facts } from '../../../ui/layout/Facts.tsx'
import { AccountDialog, type DialogEnds } from './AccountDialog.tsx'

interface DeleteAccountDialogProps extends DialogEnds {
  /** What the account is, such as "代理商". */
  accountType: string
  username: string
  /** The users who go with it, where it can have any. */
  userCount?: number
  onConfirm: (step: Step) => Promise<unknown>
}

export function DeleteAccountDialog(props: DeleteAccountDialogProps) {
  const { accountType, username, userCount, onConfirm, ...ends } = props
  return (
    <AccountDialog
      title={`删除${accountType}账号`}
      width={440}
      send={onConfirm}
      failure="删除失败"
      button={{ label: '确认删除', running: '删除中...', icon: 'trash-2', danger: true }}
      {...ends}
    >
      <b className="truncate" title={username}>
        {username}
      </b>
      {userCount !== undefined && (
        <Facts>
          <Fact label="当前账户下用户数">{userCount}</Fact>
        </Facts>
      )}
      <div className="soft">
        {userCount ? (
          <p>
            删除后，该账户及其下的 <b>{userCount} 个用户</b> 将无法访问系统。
          </p>
        ) : (
          <p>删除后，该账号将无法访问系统。</p>
        )}
        <p className="text-danger">此操作不可恢复，请谨慎操作。</p>
      </div>
    </AccountDialog>
  )
}
