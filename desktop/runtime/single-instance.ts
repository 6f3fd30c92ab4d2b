import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { mkdirSync, realpathSync } from 'node:fs'
import { createServer, type Server } from 'node:net'
import { text } from 'node:stream/consumers'

interface Launch {
  argv: string[]
  folder: string
  data: unknown
}

const SENDING_LIMIT_MS = 5_000

// The answer is wanted at once and its asker ends right after it, so another process does the sending.
const SEND = "process.stdin.pipe(require('node:net').connect('\\0' + process.argv[1]))"

/**
 * One application for each profile. The lock is the name of a socket, which the system gives to one
 * process only and takes back however that process ends.
 */
export class SingleInstanceLock {
  private readonly onSecondInstance: (argv: string[], folder: string, data: unknown) => void
  private server: Server | undefined

  constructor(onSecondInstance: (argv: string[], folder: string, data: unknown) => void) {
    this.onSecondInstance = onSecondInstance
  }

  get held(): boolean {
    return this.server !== undefined
  }

  /** False when another process has the profile; it then learns how this one was started. */
  request(profile: string, data?: unknown): boolean {
    if (this.held) return true
    mkdirSync(profile, { recursive: true })
    const digest = createHash('sha256').update(realpathSync(profile)).digest('hex')
    const name = `vyr-instance-${digest}`
    const server = createServer((connection) => {
      void text(connection).then((message) => {
        const launch = JSON.parse(message) as Launch
        this.onSecondInstance(launch.argv, launch.folder, launch.data)
      })
    })
    server.on('error', () => {}) // `listening` has told it already
    server.listen(`\0${name}`)
    if (server.listening) {
      server.unref()
      this.server = server
      return true
    }
    const launch: Launch = { argv: process.argv, folder: process.cwd(), data }
    spawnSync(process.execPath, ['-e', SEND, name], {
      input: JSON.stringify(launch),
      stdio: ['pipe', 'ignore', 'ignore'],
      timeout: SENDING_LIMIT_MS,
    })
    return false
  }

  release(): void {
    this.server?.close()
    this.server = undefined
  }
}
