import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import type * as Electron from 'electron'
import { findTestBrowser } from '../../tools/browsers.mjs'
import { ClientWindow } from './window.ts'

export interface ClientOptions {
  /** The service's origin. */
  api: string
  /** Keeps a former client's logins; by default every client begins anew. */
  profile?: string
  environment?: NodeJS.ProcessEnv
  /** The application's folder; the repository unless given. */
  folder?: string
  switches?: readonly string[]
}

/** A running client, driven through Electron's own API in its host. */
export class Client {
  readonly profile: string
  readonly process: ChildProcess
  /** What the host printed, for a failing test to show. */
  output = ''

  private readonly server: Server
  private readonly ownsProfile: boolean
  private socket: Socket | undefined
  private lastId = 0
  private readonly calls = new Map<
    number,
    { resolve: (value: never) => void; reject: (error: Error) => void }
  >()

  private constructor(options: ClientOptions, server: Server, address: string) {
    this.ownsProfile = options.profile === undefined
    this.profile = options.profile ?? mkdtempSync(join(tmpdir(), 'vyr-client-'))
    this.server = server
    this.process = spawn(
      process.execPath,
      [
        '-r',
        './desktop/runtime/register.cjs',
        '-r',
        './tests/client/driver.cjs',
        join(options.folder ?? '.', 'dist/desktop/main.cjs'),
        ...(options.switches ?? []),
      ],
      {
        env: {
          ...process.env,
          VYR_CHROMIUM: findTestBrowser(),
          VYR_API: options.api,
          VYR_DESKTOP_USER_DATA: this.profile,
          VYR_TEST_SOCKET: address,
          ...options.environment,
        },
        stdio: ['ignore', 'pipe', 'pipe'],
      },
    )
    for (const stream of [this.process.stdout, this.process.stderr]) {
      stream?.on('data', (text) => (this.output += text))
    }
  }

  static async start(options: ClientOptions): Promise<Client> {
    const folder = mkdtempSync(join(tmpdir(), 'vyr-driver-'))
    const address = join(folder, 'socket')
    const server = createServer().listen(address)
    await once(server, 'listening')
    const client = new Client(options, server, address)
    const ended = once(client.process, 'exit').then(([code]) => {
      throw new Error(`the client ended (${code}) before it could be driven:\n${client.output}`)
    })
    try {
      const [socket] = (await Promise.race([once(server, 'connection'), ended])) as [Socket]
      client.listen(socket)
      return client
    } catch (error) {
      await client.stop()
      throw error
    } finally {
      rmSync(folder, { recursive: true, force: true })
    }
  }

  /** Runs a function in the host. It is sent as text, so it can use nothing but its arguments. */
  evaluate<T, A = undefined>(
    work: (electron: typeof Electron, argument: A) => T | Promise<T>,
    argument?: A,
  ): Promise<T> {
    return new Promise((resolve, reject) => {
      const id = ++this.lastId
      this.calls.set(id, { resolve, reject })
      const order = JSON.stringify({ id, source: String(work), argument })
      this.socket?.write(`${order}\n`, (error) => error && reject(error))
    })
  }

  /** The window with this title, or else the first one, which shows the console. Waits for it. */
  async window(title?: string): Promise<ClientWindow> {
    const id = await this.evaluate(async ({ app, BrowserWindow }, wanted) => {
      await app.whenReady()
      for (;;) {
        const windows = BrowserWindow.getAllWindows()
        const found = windows.find((window) => !wanted || window.getTitle() === wanted)
        if (found) return found.id
        await new Promise((resolve) => setTimeout(resolve, 20))
      }
    }, title)
    return new ClientWindow(this, id)
  }

  /** Runs an expression in the console's page. */
  async page<T>(expression: string): Promise<T> {
    return (await this.window()).page(expression)
  }

  async click(selector: string): Promise<void> {
    await (await this.window()).click(selector)
  }

  async type(selector: string, text: string): Promise<void> {
    await (await this.window()).type(selector, text)
  }

  async picture(): Promise<Buffer> {
    return (await this.window()).picture()
  }

  async signIn(username: string, password = 'vyr-demo'): Promise<void> {
    await this.type('#login-user', username)
    await this.type('input[type="password"]', password)
    await this.click('.login-card button[type="submit"]')
  }

  /** Quits as a user would; `kill` ends the host like a crash. */
  async stop(signal?: 'SIGKILL'): Promise<number | null> {
    if (this.process.exitCode === null && this.process.signalCode === null) {
      const ended = once(this.process, 'exit')
      if (signal) this.process.kill(signal)
      else this.evaluate(({ app }) => app.quit()).catch(() => {})
      await ended
    }
    this.server.close()
    this.socket?.destroy()
    if (this.ownsProfile) rmSync(this.profile, { recursive: true, force: true, maxRetries: 5 })
    return this.process.exitCode
  }

  private listen(socket: Socket): void {
    this.socket = socket
    socket.on('error', () => {})
    socket.on('close', () => {
      for (const { reject } of this.calls.values()) reject(new Error('the client has ended'))
      this.calls.clear()
    })
    createInterface({ input: socket }).on('line', (line) => {
      const { id, value, error } = JSON.parse(line) as { id: number; value: never; error?: string }
      const call = this.calls.get(id)
      this.calls.delete(id)
      if (error === undefined) call?.resolve(value)
      else call?.reject(new Error(error))
    })
  }
}
