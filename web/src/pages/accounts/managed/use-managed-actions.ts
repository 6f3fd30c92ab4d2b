import { useState } from 'react'
import { useNavigate } from 'react-router'
import { ConsoleApi } from '../../../api/index.ts'
import type { UserRecord } from '../../../contracts/accounts/user-record.ts'
import { asObject, ensure } from '../../../contracts/readers.ts'
import { SESSION_USER } from '../../../features/account/session-refresh.ts'
import { useConfirm } from '../../../ui/dialogs/ConfirmDialog.tsx'
import { useAction } from '../../../ui/hooks/use-action.ts'
import type { Resource } from '../../../ui/hooks/use-resource.ts'
import { useRest } from '../dialogs/use-rest.ts'
import { isActive } from '../shared/account-list.ts'
import { updateAccount } from '../shared/account-writes.ts'
import { impersonate } from '../shared/impersonation.ts'
import { describeClearedMarks } from '../shared/model-marks.ts'
import { useAccountCreation } from '../shared/use-account-creation.ts'
import {
  ACCOUNT_VIEWS,
  type AccountLists,
  type AccountView,
  type RowAction,
} from './account-views.ts'
import type { OpenRowDialog } from './ManagedRowDialog.tsx'

/** What the buttons of the list do: ask and write, or open a dialog. */
export function useManagedActions(view: AccountView, lists: Resource<AccountLists>) {
  const { reload } = lists
  const [open, setOpen] = useState<OpenRowDialog | 'create'>()
  const [success, setSuccess] = useState('')
  const rest = useRest()
  const touches = [lists, SESSION_USER, rest]
  const action = useAction(touches)
  const accounts = lists.data?.[view]
  const onCreate = useAccountCreation({ ...ACCOUNT_VIEWS[view], accounts, reload })
  const { confirm, dialog: question } = useConfirm()
  const navigate = useNavigate()

  const change = (account: UserRecord, message: string, changes: object) =>
    action.run('操作失败', async (step) => {
      if (!(await step(() => confirm(message)))) return
      await updateAccount(step, ACCOUNT_VIEWS[view], account.id, changes)
      reload()
    })

  const openRecharge = (account: UserRecord) =>
    action.look('获取大模型配置信息失败', async (step) => {
      const { configured } = asObject(await step(() => ConsoleApi.llm()))
      ensure(Boolean(configured), '请先配置大模型信息，再为下级账号充值算力')
      setOpen({ kind: 'recharge', view, account })
    })

  const impersonateAccount = ({ id, username }: UserRecord) =>
    action.run('免密登录失败', async (step) => {
      if (!(await step(() => confirm(`确定以「${username}」身份登录？`)))) return
      const user = await impersonate(step, view === 'partner' ? 'partner' : 'user', id)
      void navigate(user.role === 'client' ? '/platform-accounts' : '/', { replace: true })
    })

  const actOn = (kind: RowAction, account: UserRecord) => {
    const user = `用户「${account.username}」`
    if (kind === 'website') {
      const allowWebsite = !account.allowWebsite
      const verb = allowWebsite ? '开通' : '关闭'
      return change(account, `确定${verb}${user}的官网功能？`, { allowWebsite })
    }
    if (kind === 'review') {
      const manualPublishConfirm = !account.manualPublishConfirm
      const verb = manualPublishConfirm ? '开启' : '关闭'
      return change(account, `确定${verb}${user}的人工审核发布？`, { manualPublishConfirm })
    }
    if (kind === 'status') {
      return isActive(account)
        ? change(account, `确定禁用${user}？`, { status: 'disabled' })
        : change(account, `确定启用${user}？`, { status: 'active' })
    }
    if (kind === 'impersonate') return impersonateAccount(account)
    if (kind === 'recharge') return openRecharge(account)
    return setOpen({ kind, view, account })
  }

  const clearMarks = async (count: number) => {
    const message = `将清除名下 ${count} 个网页用户的独立模型 API 误标，恢复渠道模型。是否继续？`
    if (!(await confirm(message))) return
    await action.run(
      '批量清除误标失败',
      async (step) => {
        const reply = await step(() => ConsoleApi.clearIndependentModelMarks({ confirm: true }))
        setSuccess(describeClearedMarks(reply))
        reload()
      },
      'marks',
    )
  }

  const onClose = () => setOpen(undefined)
  const onDone = () => {
    onClose()
    action.dismiss()
    rest.reload()
    if (typeof open === 'object' && open.kind === 'password') setSuccess('密码重置成功')
    else reload()
  }

  return {
    actOn,
    clearMarks,
    openCreation: () => setOpen('create'),
    onCreate,
    locked: action.busy || action.locked,
    clearing: action.running === 'marks',
    message: action.error ? action.message : { text: success, ok: true },
    open,
    ends: { touches, onClose, onDone },
    question,
  }
}
