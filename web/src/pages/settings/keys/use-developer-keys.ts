import { useEffect, useRef, useState } from 'react'
import type { KeyKind } from '../../../contracts/settings/developer-keys.ts'
import { onSessionChange } from '../../../session/session-store.ts'
import { TOUCHES_NOTHING, useAction } from '../../../ui/hooks/use-action.ts'
import { DeveloperKeyManager, UNREAD_KEYS, type KeyView } from './developer-key-manager.ts'

const BLOCKED: KeyView = { ...UNREAD_KEYS, loading: false, storageBlocked: true }
const OWNER_GONE = { ...BLOCKED, listError: '登录账号已变化，请重新打开开发文档。' }
const NO_STORAGE = { ...BLOCKED, operationError: '无法访问浏览器存储，暂不能管理 API Key。' }

export type DeveloperKeys = ReturnType<typeof useDeveloperKeys>

/** One panel's manager. A full key on screen goes with the panel, and with the session. */
export function useDeveloperKeys(kind: KeyKind) {
  const manager = useRef<DeveloperKeyManager>(undefined)
  const [view, setView] = useState(UNREAD_KEYS)
  // The manager reads its own list again, and lets no other write begin before that.
  const action = useAction(TOUCHES_NOTHING)

  useEffect(() => {
    if (!reachesStorage()) return setView(NO_STORAGE)
    const own = (manager.current = new DeveloperKeyManager(kind, setView))
    void own.load()
    const stopListening = onSessionChange((why) => {
      if (why !== 'reset' && own.isCurrent()) return
      own.dispose()
      setView(OWNER_GONE)
    })
    return () => {
      stopListening()
      own.dispose()
    }
  }, [kind])

  return {
    view,
    /** Why the last write could not start, or how it failed. */
    error: action.error || view.operationError,
    /** No new write can start. */
    busy: view.pending !== undefined || view.storageBlocked || view.loading || !view.keys,
    writing: action.busy,
    /** `done` is called once the write was sent, whatever its outcome. */
    write: (start: (keys: DeveloperKeyManager) => Promise<void>, done?: () => void) =>
      void action.run('操作失败，请重试', async (step) => {
        const own = manager.current
        if (own) await step(() => start(own))
        done?.()
      }),
    load: () => {
      action.dismiss()
      void manager.current?.load()
    },
    hideCreated: () => manager.current?.hideCreated(),
    clearResolved: () => manager.current?.clearResolved(),
  }
}

/** A browser that forbids the storage throws as soon as it is named. */
function reachesStorage(): boolean {
  try {
    return Boolean(sessionStorage)
  } catch {
    return false
  }
}
