import { createHash } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import { MINUTE } from '../../tests/client/clock.ts'
import { openGround, type Ground } from '../../tests/client/ground.ts'
import { inTime } from '../../tests/client/wait.ts'
import type { Journey, Road, Verdict } from './road.ts'
import { ROADS } from './roads.ts'

export interface CrashOptions {
  kills: number
  /** How many run at a time. */
  clients: number
  seed: string
  /** Parts of the names of roads; all roads when empty. */
  wanted: readonly string[]
}

/** A number from 0 up to 1. The same seed gives the same one for the same subject. */
type Chance = (subject: string) => number

const JOURNEY_LIMIT_MS = 3 * MINUTE
/** Longer than any lease. */
const LONG_ABSENCE_MS = 20 * MINUTE

/** Shares the kills among the roads, prints each with its end, and fails when there was a fault. */
export async function runCrashes({ kills, clients, seed, wanted }: CrashOptions): Promise<void> {
  const roads = ROADS.filter(
    ({ name }) => wanted.length === 0 || wanted.some((part) => name.includes(part)),
  )
  if (roads.length === 0) throw new Error(`The roads: ${ROADS.map(({ name }) => name).join(', ')}`)
  console.log(`\n${kills} kills from the seed ${seed}\n`)

  const verdicts: Verdict[] = []
  // All clients draw from this one iterator.
  const waiting = roads.entries()
  const work = async (): Promise<void> => {
    for (const [index, road] of waiting) {
      const share = Math.ceil((kills - index) / roads.length)
      const chance: Chance = (subject) =>
        createHash('sha256').update(`${seed} ${road.name} ${subject}`).digest().readUInt32BE() /
        2 ** 32
      try {
        for await (const verdict of crashOn(road, share, chance)) verdicts.push(verdict)
      } catch (error) {
        console.error(`✗ ${road.name} could not go on:`, error)
      }
    }
  }
  await Promise.all(Array.from({ length: clients }, work))

  const found = verdicts.flatMap(({ faults }) => faults)
  console.log(`\n${verdicts.length} of ${kills} kills from the seed ${seed}`)
  for (const fault of new Set(roads.flatMap(({ faults }) => faults))) {
    console.log(`${fault}: ${found.filter((name) => name === fault).length}`)
  }
  if (found.length > 0 || verdicts.length < kills) throw new Error('Not every crash ended well.')
}

async function* crashOn(road: Road, kills: number, chance: Chance): AsyncGenerator<Verdict> {
  if (kills === 0) return
  const ground = await openGround()
  try {
    const begin = await road.prepare(ground)
    const legsMs = await measureLegs(ground, road, begin)
    for (let kill = 1; kill <= kills; kill++) {
      const leg = Math.floor(chance(`leg ${kill}`) * legsMs.length)
      const delayMs = Math.round(chance(`delay ${kill}`) * (legsMs[leg] ?? 0))
      const isLate = chance(`absence ${kill}`) < 0.5
      const landmark = road.landmarks[leg - 1]

      const reached = passing(ground, landmark)
      const journey = begin()
      // A journey that fails before its landmark has nothing to do with a crash.
      await inTime(`${landmark}`, Promise.race([reached, journey.arrived]), JOURNEY_LIMIT_MS)
      if (delayMs > 0) await sleep(delayMs)
      await ground.client.stop('SIGKILL')
      if (isLate) await ground.clock.advance(LONG_ABSENCE_MS)
      await ground.start()

      const verdict = await journey.settle()
      const instant = `${delayMs} ms after ${landmark ?? 'the start'}`
      const outcome = [verdict.end, ...verdict.faults].join('; ')
      const mark = verdict.faults.length === 0 ? '✓' : '✗'
      console.log(
        `${mark} ${road.name} ${kill}: ${instant}, back ${isLate ? 'late' : 'at once'}: ${outcome}`,
      )
      yield verdict
    }
  } finally {
    await ground.close()
  }
}

/** How long each leg takes on this machine, from a journey without a crash. */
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
