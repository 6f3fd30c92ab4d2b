import { useCallback, useEffect, useState } from 'react'
import { sessionSignal } from '../../session/session-scope.ts'
import { getSessionUser, onSessionChange } from '../../session/session-store.ts'
import {
  fetchGuideSource,
  guideSourcesFor,
  loadGuideFacts,
  type GuideFacts,
} from './guide-facts.ts'
import { buildGuideSteps } from './guide-steps.ts'

const LIMIT_MS = 15_000

interface Reading {
  turn: number
  facts: GuideFacts
  /** When the last read ended; empty before. */
  at: string
}

const unread = (turn: number): Reading => ({ turn, facts: {}, at: '' })

/** The checklist of whoever is signed in. Its steps fill in one by one, as their reads end. */
export function useGuide() {
  const [{ turn, facts, at }, setReading] = useState(unread(0))
  const refresh = useCallback(() => setReading((last) => unread(last.turn + 1)), [])
  useEffect(() => onSessionChange(refresh), [refresh])
  const { id: userId = '', role = '' } = getSessionUser() ?? {}

  useEffect(() => {
    const leaving = new AbortController()
    const ended = AbortSignal.any([leaving.signal, sessionSignal()])
    const signal = AbortSignal.any([ended, AbortSignal.timeout(LIMIT_MS)])
    const change = (changes: (last: Reading) => Partial<Reading>) =>
      setReading((last) => (last.turn === turn ? { ...last, ...changes(last) } : last))
    const load = async () => {
      await loadGuideFacts(
        role,
        userId,
        (path) => fetchGuideSource(path, signal),
        (key, fact) => change((last) => ({ facts: { ...last.facts, [key]: fact } })),
        () => !ended.aborted,
      )
      if (!ended.aborted) change(() => ({ at: new Date().toISOString() }))
    }
    void load()
    return () => leaving.abort()
  }, [turn, role, userId])

  const busy = Object.keys(guideSourcesFor(role)).some((key) => !(key in facts))
  return { role, steps: buildGuideSteps(role, facts), busy, at, refresh }
}
