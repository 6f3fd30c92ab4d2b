import { createHash } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import { MINUTE } from '../../tests/client/clock.ts'
import { openGround, type Ground } from '../../tests/client/ground.ts'
import { inTime } from '../../tests/client/wait.ts'
import type { Journey, Road } from './road.ts'
import { ROADS } from './roads.ts'
import { drawStrike, type Draw } from './strikes.ts'

export interface CrashOptions {
  plays: number
  /** How many run at a time. */
  clients: number
  seed: string
  /** Parts of the names of roads; all roads when empty. */
  wanted: readonly string[]
}

const JOURNEY_LIMIT_MS = 3 * MINUTE
const STRANDED = 'left to a person with nothing sent'
const FORGIVEN = `${STRANDED}, as it may be`

/** Shares the plays among the roads, prints each with its end, and fails when there was a fault. */
export async function runCrashes({ plays, clients, seed, wanted }: CrashOptions): Promise<void> {
  const roads = ROADS.filter(
    ({ name }) => wanted.length === 0 || wanted.some((part) => name.includes(part)),
  )
  if (roads.length === 0) throw new Error(`The roads: ${ROADS.map(({ name }) => name).join(', ')}`)
  console.log(`\n${plays} plays from the seed ${seed}\n`)

  let played = 0
  const found: string[] = []
  // All clients draw from this one iterator.
  const waiting = roads.entries()
  const work = async (): Promise<void> => {
    for (const [index, road] of waiting) {
      const share = Math.ceil((plays - index) / roads.length)
      try {
        for await (const findings of playOn(road, share, seed)) {
          played += 1
          found.push(...findings)
        }
      } catch (error) {
        console.error(`✗ ${road.name} could not go on:`, error)
      }
    }
  }
  await Promise.all(Array.from({ length: clients }, work))

  console.log(`\n${played} of ${plays} plays from the seed ${seed}`)
  for (const finding of new Set([...roads.flatMap(({ faults }) => faults), STRANDED, FORGIVEN])) {
    console.log(`${finding}: ${found.filter((name) => name === finding).length}`)
  }
  if (found.some((name) => name !== FORGIVEN) || played < plays) {
    throw new Error('Not every play ended well.')
  }
}

/** Answers what each play has found. */
async function* playOn(road: Road, plays: number, seed: string): AsyncGenerator<string[]> {
  if (plays === 0) return
  const ground = await openGround()
  try {
    const begin = await road.prepare(ground)
    const legsMs = await measureLegs(ground, road, begin)
    for (let play = 1; play <= plays; play++) {
      const draw: Draw = (subject, least, most) => {
        const text = `${seed} ${road.name} ${subject} ${play}`
        const part = createHash('sha256').update(text).digest().readUInt32BE() / 2 ** 32
        return least + Math.floor(part * (most - least + 1))
      }
      const leg = draw('leg', 0, legsMs.length - 1)
      const delayMs = draw('instant', 0, Math.round(legsMs[leg] ?? 0))
      const landmark = road.landmarks[leg - 1]
      const strike = drawStrike(draw, leg < 2)

      const reached = passing(ground, landmark)
      const sending = passing(ground, road.landmarks[1])
      const journey = begin()
      // A journey that fails before its landmark has nothing to do with the strike.
      await inTime(`${landmark}`, Promise.race([reached, journey.arrived]), JOURNEY_LIMIT_MS)
      if (delayMs > 0) await sleep(delayMs)
      await strike.fall(ground, sending)
      await journey.arrived.catch(() => {})
      ground.service.faults.clear()
      ground.sites.faults.clear()

      const { end, faults, stranded } = await journey.settle()
      const findings = [...faults]
      if (stranded) findings.push(strike.mayStrand.includes(stranded) ? FORGIVEN : STRANDED)
      const mark = findings.every((name) => name === FORGIVEN) ? '✓' : '✗'
      const instant = `${delayMs} ms after ${landmark ?? 'the start'}`
      const outcome = [end, ...findings].join('; ')
      console.log(`${mark} ${road.name} ${play}: ${strike.name}, ${instant}: ${outcome}`)
      yield findings
    }
  } finally {
    await ground.close()
  }
}

/** How long each leg takes on this machine, from a journey that is left alone. */
async function measureLegs(ground: Ground, road: Road, begin: () => Journey): Promise<number[]> {
  const passed = [undefined, ...road.landmarks].map((landmark) => passing(ground, landmark))
  await inTime('an undisturbed journey', begin().arrived, JOURNEY_LIMIT_MS)
  const endedAt = performance.now()
  const instants = await inTime('its landmarks', Promise.all(passed))
  return instants.map((instant, leg) => (instants[leg + 1] ?? endedAt) - instant)
}

/** The instant at which such a call next arrives; now, for the start. */
async function passing({ arrivals }: Ground, landmark: RegExp | undefined): Promise<number> {
  if (!landmark) return performance.now()
  return new Promise((resolve) => {
    arrivals.on('call', function look(call) {
      if (!landmark.test(call)) return
      arrivals.off('call', look)
      resolve(performance.now())
    })
  })
}
