import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import type * as Electron from 'electron'
import { findTestBrowser } from '../../tools/browsers.mjs'

export interface ClientOptions {
  /** The service's origin. */
  api: string
  /** Keeps a former client's logins; by default every client begins anew. */
  profile?: string
  environment?: NodeJS.ProcessEnv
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
        'dist/desktop/main.cjs',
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
    const [socket] = (await Promise.race([once(server, 'connection'), ended])) as [Socket]
    ended.catch(() => {})
    rmSync(folder, { recursive: true, force: true })
    client.listen(socket)
    return client
  }

  /** Runs a function in the host. It is sent as text, so it can use nothing but its arguments. */
  evaluate<T, A = undefined>(
    work: (electron: typeof Electron, argument: A) => T | Promise<T>,
    argument?: A,
  ): Promise<T> {
    return new Promise((resolve, reject) => {
      const id = ++this.lastId
      this.calls.set(id, { resolve, reject })
      this.socket?.write(`${JSON.stringify({ id, source: String(work), argument })}\n`)
    })
  }

  /** Runs an expression in the page of the first window, once there is one. */
  async page<T>(expression: string): Promise<T> {
    return (await this.evaluate(async ({ app, BrowserWindow }, code) => {
      await app.whenReady()
      for (;;) {
        const [window] = BrowserWindow.getAllWindows()
        if (window) return (await window.webContents.executeJavaScript(code, true)) as unknown
        await new Promise((resolve) => setTimeout(resolve, 20))
      }
    }, expression)) as T
  }

  /** Waits until the page shows what a selector names, and clicks it with the mouse. */
  async click(selector: string): Promise<void> {
    await this.evaluate(
      async ({ BrowserWindow }, point) => {
        const contents = BrowserWindow.getAllWindows()[0]?.webContents
        for (const type of ['mouseMove', 'mouseDown', 'mouseUp'] as const) {
          contents?.sendInputEvent({ type, ...point, button: 'left', clickCount: 1 })
        }
      },
      await this.page<{ x: number; y: number }>(`new Promise((resolve) => {
        const look = () => {
          const element = document.querySelector(${JSON.stringify(selector)})
          if (!element) return setTimeout(look, 20)
          element.scrollIntoView({ block: 'nearest' })
          const { x, y, width, height } = element.getBoundingClientRect()
          resolve({ x: Math.round(x + width / 2), y: Math.round(y + height / 2) })
        }
        look()
      })`),
    )
  }

  /** Replaces a field's text as a person would: a click, everything selected, then typed over. */
  async type(selector: string, text: string): Promise<void> {
    await this.click(selector)
    await this.page(`document.querySelector(${JSON.stringify(selector)}).select()`)
    await this.evaluate(
      ({ BrowserWindow }, typed) => BrowserWindow.getAllWindows()[0]?.webContents.insertText(typed),
      text,
    )
  }

  async signIn(username: string, password = 'vyr-demo'): Promise<void> {
    await this.type('#login-user', username)
    await this.type('input[type="password"]', password)
    await this.click('.login-card button[type="submit"]')
  }

  /** A picture of the first window, as PNG. */
  async picture(): Promise<Buffer> {
    const data = await this.evaluate(async ({ BrowserWindow }) => {
      const image = await BrowserWindow.getAllWindows()[0]?.webContents.capturePage()
      return image?.toPNG().toString('base64') ?? ''
    })
    return Buffer.from(data, 'base64')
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
