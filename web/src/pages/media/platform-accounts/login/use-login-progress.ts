import { useEffect, useEffectEvent, useRef } from 'react'
import type { AuthOperationSnapshot } from '#bridge/platform-auth-channel.ts'
import { useConfirm } from '../../../../ui/dialogs/ConfirmDialog.tsx'
import { defaultAccountName, findOtherName } from './account-names.ts'
import type { ListedAccounts } from '../use-listed-accounts.ts'
import type { PlatformAuth } from './use-platform-auth.ts'

interface Reactions {
  /** A login is under way, and it is known whether its account is listed. */
  onActive: (operation: AuthOperationSnapshot) => void
  /** Once for each login. */
  onCompleted: (operation: AuthOperationSnapshot) => void
}

/** Carries a login on by itself: as soon as the user has signed in, it is named and completed. */
export function useLoginProgress(auth: PlatformAuth, list: ListedAccounts, on: Reactions) {
  const { confirm, dialog } = useConfirm()
  const taken = useRef(new Set<string>())

  const follow = useEffectEvent(() => {
    const { operation } = auth
    if (!operation) return
    const isFirstTime = (what: string) => {
      const key = `${what} ${operation.operationId}`
      return !taken.current.has(key) && Boolean(taken.current.add(key))
    }
    if (operation.status === 'completed' && isFirstTime('announce')) on.onCompleted(operation)
    // Without the lists a refreshed account would lose its name, and a new one take another's.
    if (!auth.isAuthorising || list.loading) return
    if (isFirstTime(`show ${operation.status}`)) on.onActive(operation)
    if (operation.status === 'ready' && !auth.busy && isFirstTime('complete')) {
      const known = list.isReady ? list.accounts : [...list.credentials, ...list.bound]
      const complete = () => auth.complete(defaultAccountName(known, operation))
      const otherName = findOtherName(known, operation)
      if (otherName === undefined) return void complete()
      // What waits for the account would go out at once, maybe as somebody else's.
      const question = askWhether(otherName, operation)
      void confirm(question).then((isSame) => (isSame ? complete() : auth.cancel()))
    }
  })
  useEffect(() => follow())
  return dialog
}

function askWhether(accountName: string, { profileName }: AuthOperationSnapshot) {
  return {
    title: '是同一个账号吗？',
    message: `刚登录的账号昵称是“${profileName}”，原账号是“${accountName}”。如果只是改了昵称，请继续；如果是另一个账号，等待发布的文章会发到那里，请取消后登录原账号。`,
    confirmLabel: '是同一账号，继续',
    // The Enter of the sign-in must not answer it.
    danger: true,
  }
}
