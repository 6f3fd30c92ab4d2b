import { ConsoleApi } from '../../../api/index.ts'
import type { AccountDirectory } from '../../../contracts/accounts/account-directory.ts'
import { userDisplayName, type UserRecord } from '../../../contracts/accounts/user-record.ts'
import { asObject, ensure, numberOr } from '../../../contracts/readers.ts'
import { useConfirm } from '../../../ui/dialogs/ConfirmDialog.tsx'
import { useAction } from '../../../ui/hooks/use-action.ts'
import type { Resource } from '../../../ui/hooks/use-resource.ts'
import { isActive } from '../shared/account-list.ts'
import { updateAccount } from '../shared/account-writes.ts'
import { describeClearedMarks } from '../shared/model-marks.ts'
import { useAccountCreation } from '../shared/use-account-creation.ts'
import { accountSavedMessage, newAccount, type AccountFormValues } from './account-form.ts'

const DIRECTORY = {
  load: async () => (await ConsoleApi.accountDirectory()).accounts,
  update: ConsoleApi.updateManagedAccount,
}

/** The writes of the account centre, one at a time. Each reads the directory again. */
export function useDirectoryWrites(source: Resource<AccountDirectory>, onSaved: () => void) {
  const { reload } = source
  const { run, busy, message, dismiss } = useAction([source])
  const create = useAccountCreation({ ...DIRECTORY, accounts: source.data?.accounts, reload })
  const { confirm, dialog } = useConfirm()

  const saveAccount = (values: AccountFormValues, changes: object, edited?: UserRecord) =>
    run('账号保存失败，请重试', async (step) => {
      const isAllowed = edited !== undefined || values.role !== 'client' || values.acknowledged
      ensure(isAllowed, '请先勾选确认独立客户端创建警示后再提交')
      const saved = edited
        ? await updateAccount(step, DIRECTORY, edited.id, changes)
        : await create(step, newAccount(values), ConsoleApi.createManagedAccount)
      onSaved()
      reload()
      return accountSavedMessage(saved, edited !== undefined)
    })

  const toggleAccountStatus = (account: UserRecord) =>
    run('状态更新失败', async (step) => {
      const status = isActive(account) ? 'disabled' : 'active'
      await updateAccount(step, DIRECTORY, account.id, { status })
      reload()
      const outcome = isActive(account) ? '停用，原有登录已失效' : '启用，请重新登录'
      return `「${userDisplayName(account)}」已${outcome}。`
    })

  const clearModelMarksInScope = (agentId: string) =>
    run('批量清除误标失败', async (step) => {
      ensure(agentId !== '', '请先选择要清理的代理商范围')
      const dryRun = await step(() =>
        ConsoleApi.clearIndependentModelMarks({ dryRun: true, agentId }),
      )
      const count = numberOr(asObject(dryRun).count, 0)
      if (count === 0) return '该范围内没有网页用户独立模型误标'
      const question = `将清除范围内 ${count} 个网页用户的独立模型 API 误标。是否继续？`
      if (!(await step(() => confirm(question)))) return
      const reply = await step(() =>
        ConsoleApi.clearIndependentModelMarks({ confirm: true, agentId }),
      )
      reload()
      return describeClearedMarks(reply)
    })

  return {
    saveAccount,
    toggleAccountStatus,
    clearModelMarksInScope,
    busy,
    message,
    dismiss,
    dialog,
  }
}
