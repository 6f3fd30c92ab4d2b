import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { mkdirSync, realpathSync } from 'node:fs'
import { createServer, type Server, type Socket } from 'node:net'
import { text } from 'node:stream/consumers'

interface Launch {
  argv: string[]
  folder: string
  data: unknown
}

type SecondInstanceListener = (argv: string[], folder: string, data: unknown) => Promise<void>

const SENDING_LIMIT_MS = 5_000

// The answer is wanted at once and its asker ends right after it, so another process does the sending.
const SEND = "process.stdin.pipe(require('node:net').connect('\\0' + process.argv[1]))"

/**
 * One application for each profile. The lock is the name of a socket, which the system gives to one
 * process only and takes back however that process ends.
 */
export class SingleInstanceLock {
  private readonly onSecondInstance: SecondInstanceListener
  private server: Server | undefined

  constructor(onSecondInstance: SecondInstanceListener) {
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
    const server = createServer((connection) => void this.receive(connection))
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

  private async receive(connection: Socket): Promise<void> {
    const { argv, folder, data } = JSON.parse(await text(connection)) as Launch
    await this.onSecondInstance(argv, folder, data)
  }
}
