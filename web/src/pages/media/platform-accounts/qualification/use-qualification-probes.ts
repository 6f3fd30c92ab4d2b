import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { QUALIFICATION_PLATFORMS } from '#bridge/platform-abilities.ts'
import type { QualificationAnswer } from '#bridge/platform-auth-channel.ts'
import { qualificationVerdict } from '../../../../features/platform-accounts/qualification.ts'
import { currentOwner, isCurrentOwner } from '../../../../session/owner.ts'
import { writeQualificationCache, type QualificationCache } from './qualification-cache.ts'
import type { ListedAccount, ListedAccounts } from '../use-listed-accounts.ts'
import type { PlatformAuth } from '../login/use-platform-auth.ts'

/** What a probe found, in words of its own and as the end of the message of a binding. */
interface ProbeReport {
  text: string
  ok: boolean
  appendix: string
}

interface ProbeOptions {
  auth: PlatformAuth
  list: ListedAccounts
  /** The user is doing nothing that a probe could disturb. */
  isIdle: boolean
  onCache: (cache: QualificationCache) => void
  onReport: (report: ProbeReport, afterBinding: boolean) => void
}

/** Finds out whether accounts may publish: on request, after a binding, and once for those unknown. */
export function useQualificationProbes({ auth, list, isIdle, onCache, onReport }: ProbeOptions) {
  const [probing, setProbing] = useState<string[]>([])
  const inFlight = useRef(new Set<string>())
  const attempted = useRef(new Set<string>())
  const probedOperation = useRef('')

  const hasProbe = ({ platformKey }: ListedAccount) =>
    auth.can('probeQualification') && QUALIFICATION_PLATFORMS.includes(platformKey)
  const canProbe = (account: ListedAccount) =>
    hasProbe(account) && account.effectiveStatus === 'active'

  const probe = async (account: ListedAccount, mode: 'silent' | 'announce' | 'append') => {
    const { id, accountId } = account
    if (inFlight.current.has(id)) return
    const owner = currentOwner()
    inFlight.current.add(id)
    attempted.current.add(attemptKey(account))
    setProbing([...inFlight.current])
    const answer = await auth.probeQualification(id)
    inFlight.current.delete(id)
    setProbing([...inFlight.current])
    if (!answer || answer.outcome === 'unsupported' || !isCurrentOwner(owner)) return

    if (answer.outcome === 'clear' || answer.outcome === 'blocked') {
      const code = answer.outcome === 'blocked' ? answer.code : ''
      const entry = { accountId, state: answer.outcome, code, at: answer.qualificationAt }
      onCache(writeQualificationCache(owner.userId, id, entry))
    }
    if (mode !== 'silent') onReport(reportOf(account.accountName, answer), mode === 'append')
    // The host may have told the service.
    if (answer.outcome === 'blocked') list.reload()
  }

  const probeNext = useEffectEvent(() => {
    const { operation } = auth
    if (operation?.status === 'completed' && probedOperation.current !== operation.operationId) {
      const bound = list.accounts.find(({ accountId }) => accountId === operation.accountId)
      if (bound && hasProbe(bound)) {
        probedOperation.current = operation.operationId
        void probe(bound, 'append')
      }
    }
    if (!isIdle || inFlight.current.size > 0) return
    const unknown = list.accounts.find(
      (account) =>
        canProbe(account) &&
        account.qualificationState === 'unknown' &&
        !attempted.current.has(attemptKey(account)),
    )
    if (unknown) void probe(unknown, 'silent')
  })
  // After every render: the end of one probe renders, and so starts the next.
  useEffect(() => probeNext())

  return {
    canProbe,
    isProbing: ({ id }: ListedAccount) => probing.includes(id),
    announce: (account: ListedAccount) => void probe(account, 'announce'),
  }
}

const attemptKey = ({ id, accountId }: ListedAccount) => `${id} ${accountId}`

function reportOf(name: string, answer: QualificationAnswer): ProbeReport {
  if (answer.outcome === 'clear') {
    const text = `${name}：核验通过，实名与发布资格正常。`
    return { text, ok: true, appendix: ' 资格预检已完成：已实名且具备发布资格。' }
  }
  if (answer.outcome === 'blocked') {
    const notice = qualificationVerdict({
      qualificationState: 'blocked',
      qualificationCode: answer.code,
      qualificationAt: answer.qualificationAt,
    })?.notice
    return { text: `${name}：${notice}`, ok: false, appendix: ` 资格预检：${notice}` }
  }
  return {
    text: `${name}：暂未能读到平台实名或资格状态，请稍后重试或打开发布页核对。`,
    ok: false,
    appendix: ' 资格预检未完成：本次未能读到平台资格状态，下一次发布时将再次检出。',
  }
}
