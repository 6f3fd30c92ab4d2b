import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import { asObject } from '../../../contracts/readers.ts'
import { withDeadline } from '../../../domain/time/deadline.ts'
import { isValidPrice } from '../../../domain/prices.ts'
import { stepsUntil } from '../../../session/session-scope.ts'
import { useSessionSignal } from '../../../ui/hooks/session-identity.ts'

const ANSWER_LIMIT_MS = 15_000
const UNREAD = { unitCost: null, loading: true }

export interface MonitorPrice {
  /** Null while it is read, and when it couldn't be. */
  unitCost: number | null
  loading: boolean
  /** Reads it anew. Never fails: null also when a newer read, another user or no page is there. */
  refresh: () => Promise<number | null>
}

/**
 * What one monitored question costs the signed-in user. Unlike the shared price table it knows no
 * default: a price that the service hasn't just named is never offered for confirmation.
 */
export function useMonitorPrice(): MonitorPrice {
  const session = useSessionSignal()
  const [price, setPrice] = useState<Omit<MonitorPrice, 'refresh'>>(UNREAD)
  const reading = useRef<AbortController>(undefined)

  const refresh = async () => {
    // Only leaving the page leaves an aborted read behind.
    if (session.aborted || reading.current?.signal.aborted) return null
    reading.current?.abort()
    reading.current = new AbortController()
    const signal = AbortSignal.any([reading.current.signal, session])
    setPrice(UNREAD)
    const unitCost = await stepsUntil(signal)(() => loadUnitCost(signal)).catch(() => null)
    if (signal.aborted) return null
    setPrice({ unitCost, loading: false })
    return unitCost
  }

  const readFirst = useEffectEvent(refresh)
  useEffect(() => {
    reading.current = undefined
    void readFirst()
    return () => reading.current?.abort()
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- every user has a price of their own
  }, [session])

  return { ...price, refresh }
}

async function loadUnitCost(ending: AbortSignal): Promise<number | null> {
  const reply = asObject(
    await withDeadline(ANSWER_LIMIT_MS, (late) =>
      ConsoleApi.creditCosts(AbortSignal.any([ending, late])),
    ),
  )
  const { monitor } = 'costs' in reply ? asObject(reply.costs) : reply
  return isValidPrice(monitor) ? monitor : null
}
