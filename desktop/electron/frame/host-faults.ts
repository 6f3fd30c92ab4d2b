import { readFileSync, writeFileSync } from 'node:fs'
import { sleep } from '../core/timers.ts'

export interface HostFaultOptions {
  /** Remembers across restarts when the last faults were. */
  file: string
  /** Makes sure that the fault will be told to the service. */
  report: (fault: unknown) => Promise<unknown>
  restart: () => void
  /** Tells the user, and ends the client for good. */
  giveUp: () => void
  clock?: () => number
}

const FAULTS_ALLOWED = 2
const WITHIN_MS = 10 * 60_000
const REPORT_LIMIT_MS = 3000

/**
 * What follows an exception that nothing has caught. Nobody knows what it has left half done, so the
 * client begins anew, and the journals tell it where each task was. One that fails again and again ends.
 */
export function createFaultHandler(options: HostFaultOptions): (fault: unknown) => void {
  const { file, report, restart, giveUp, clock = Date.now } = options
  let isEnding = false
  return (fault) => {
    console.error(fault)
    if (isEnding) return
    isEnding = true
    const now = clock()
    // A clock that was set back must not make a fault count for years.
    const faults = [...readTimes(file).filter((time) => Math.abs(now - time) < WITHIN_MS), now]
    writeTimes(file, faults)
    const reported = report(fault).catch(() => {})
    const end = faults.length > FAULTS_ALLOWED ? giveUp : restart
    void Promise.race([reported, sleep(REPORT_LIMIT_MS)]).then(end)
  }
}

function readTimes(file: string): number[] {
  try {
    const times: unknown = JSON.parse(readFileSync(file, 'utf8'))
    return Array.isArray(times) ? times.filter((time) => typeof time === 'number') : []
  } catch {
    return []
  }
}

function writeTimes(file: string, times: number[]): void {
  try {
    writeFileSync(file, JSON.stringify(times))
  } catch {
    // A full disk must not keep the client from starting again.
  }
}
