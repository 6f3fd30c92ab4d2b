import { setTimeout as sleep } from 'node:timers/promises'
import type { Fault } from '../../service/faults.ts'
import type { SiteFault } from '../../sites/kit/site-faults.ts'
import { HOUR, MINUTE, SECOND } from '../../tests/client/clock.ts'
import type { Ground } from '../../tests/client/ground.ts'
import type { Stranding } from './road.ts'

/** One way in which the world fails a journey. */
export interface Strike {
  name: string
  /**
   * When it ends, the host lives, the line is there and the computer is awake. `sending` is the instant
   * from which on the journey's work may have gone out.
   */
  fall: (ground: Ground, sending: Promise<unknown>) => unknown
  /** The journeys that nobody can blame the client for leaving to a person. */
  mayStrand: readonly Stranding[]
}

/** A whole number, both ends included. The same seed gives the same one for the same subject. */
export type Draw = (subject: string, least: number, most: number) => number

/** Breaks one request, as service and sites both can. */
interface LostRequest {
  name: string
  fault: Fault & SiteFault
}

/** Longer than any lease. */
const LONG_ABSENCE_MS = 20 * MINUTE
const PROXY_PAGE = '<html><body><h1>Bad Gateway</h1></body></html>'
/** What the client asks about one task or run, and not whether there are any. */
const ABOUT_ONE = 'POST /api/desktop/*/*/*'

const STRIKES: readonly ((draw: Draw) => Strike | LostRequest)[] = [
  (draw) => {
    const isLate = draw('absence', 0, 1) === 1
    return {
      name: `host killed, back ${isLate ? 'late' : 'at once'}`,
      async fall(ground) {
        await ground.client.stop('SIGKILL')
        if (isLate) await ground.clock.advance(LONG_ABSENCE_MS)
        await ground.start()
      },
      mayStrand: ['early', 'late'],
    }
  },
  (draw) => {
    const sleptMs = draw('sleep', 0, 1) === 1 ? 10 * HOUR : 10 * MINUTE
    return {
      name: `asleep for ${sleptMs / MINUTE} min`,
      fall: ({ clock }) => clock.advance(sleptMs),
      mayStrand: ['early', 'late'],
    }
  },
  (draw) => {
    const seconds = draw('gap', 1, 60)
    return {
      name: `no line for ${seconds} s`,
      async fall({ service, sites }) {
        const lost = { kind: 'request-lost' } as const
        service.faults.add('* /*', lost, Infinity)
        sites.faults.add('* *', lost, Infinity)
        // Clicks are counted whatever becomes of them.
        sites.faults.add('POST */witness/*', { kind: 'slow', ms: 0 }, Infinity)
        await sleep(seconds * SECOND)
        service.faults.clear()
        sites.faults.clear()
      },
      mayStrand: ['late'],
    }
  },
  () => ({ name: 'request lost', fault: { kind: 'request-lost' } }),
  () => ({ name: 'answer lost', fault: { kind: 'reply-lost' } }),
  (draw) => {
    const status = draw('status', 502, 504)
    return { name: `answer ${status}`, fault: { kind: 'refused', status, body: PROXY_PAGE } }
  },
  () => ({ name: 'answer 429', fault: { kind: 'refused', status: 429, body: PROXY_PAGE } }),
  (draw) => {
    const seconds = draw('delay', 5, 40)
    return { name: `answer after ${seconds} s`, fault: { kind: 'slow', ms: seconds * SECOND } }
  },
]

/** What a site loses of a click is its own affair, so single requests to it are lost only before. */
export function drawStrike(draw: Draw, isBeforeClick: boolean): Strike {
  const strike = STRIKES[draw('strike', 0, STRIKES.length - 1)]?.(draw)
  if (!strike) throw new Error('There is no such strike')
  if ('fall' in strike) return strike
  const { name, fault } = strike
  return isBeforeClick && draw('place', 0, 1) === 1
    ? {
        name: `${name} by the site`,
        fall({ sites: { faults } }, sending) {
          faults.add('* *', fault)
          void sending.then(() => faults.clear())
        },
        mayStrand: ['late'],
      }
    : {
        name: `${name} by the service`,
        fall: ({ service }) => service.faults.add(ABOUT_ONE, fault),
        mayStrand: [],
      }
}
