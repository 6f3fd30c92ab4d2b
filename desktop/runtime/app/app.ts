import { spawn } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { setImmediate, setTimeout } from 'node:timers/promises'
import type * as Electron from 'electron'
import { application, defaultUserAgent } from './application.ts'
import { commandLine } from './command-line.ts'
import { engine, runningEngine } from '../chromium/engine.ts'
import { createEvent } from '../event.ts'
import { getPath, setLogsPath, setPath } from './paths.ts'
import { settings } from '../settings.ts'
import { SingleInstanceLock } from './single-instance.ts'

/** What quitting needs of a window. */
export type QuittableWindow = Pick<Electron.BrowserWindow, 'close' | 'destroy'>

type Provided =
  | 'commandLine'
  | 'isPackaged'
  | 'whenReady'
  | 'isReady'
  | 'quit'
  | 'exit'
  | 'relaunch'
  | 'name'
  | 'getName'
  | 'setName'
  | 'getVersion'
  | 'getAppPath'
  | 'getPath'
  | 'setPath'
  | 'setAppLogsPath'
  | 'setAppUserModelId'
  | 'getLocale'
  | 'userAgentFallback'
  | 'requestSingleInstanceLock'
  | 'hasSingleInstanceLock'
  | 'releaseSingleInstanceLock'

const SHUTDOWN_LIMIT_MS = 5_000

/**
 * The life of the application: from the browser's start to its end, which takes this process along.
 * Quitting asks every window; one that stays open keeps the application running.
 */
class Application extends EventEmitter implements Pick<Electron.App, Provided> {
  readonly commandLine = commandLine
  readonly isPackaged = settings.packaged

  private readonly windows = new Set<QuittableWindow>()
  private readonly lock = new SingleInstanceLock(async (argv, folder, data) => {
    await this.whenReady()
    this.emit('second-instance', createEvent(), argv, folder, data)
  })
  private starting: Promise<void> | undefined
  private ready = false
  private quitting = false
  private exitCode: number | undefined

  constructor() {
    super()
    this.setMaxListeners(0)
    this.on('newListener', (name) => {
      if (name === 'ready') void this.whenReady()
    })
  }

  whenReady(): Promise<void> {
    this.starting ??= this.start()
    return this.starting
  }

  isReady(): boolean {
    return this.ready
  }

  quit(): void {
    if (this.quitting) return
    this.quitting = this.announce('before-quit')
    if (!this.quitting) return
    if (this.windows.size === 0) this.finishQuitting()
    for (const window of this.windows) window.close()
  }

  exit(exitCode = 0): void {
    if (!this.ready) process.exit(exitCode)
    this.quitting = true
    this.exitCode ??= exitCode
    for (const window of this.windows) window.destroy()
    void this.shutDown()
  }

  /**
   * Starts the application anew as soon as this process has ended. In an AppImage nothing does: Electron
   * leaves it to a helper that lies in there, and it is gone before that has its turn.
   */
  relaunch({ execPath, args }: Electron.RelaunchOptions = {}): void {
    if (process.env.APPIMAGE) return
    // Another program gets none of this one's arguments.
    const [program, all] = execPath
      ? [execPath, args ?? []]
      : [process.execPath, [...process.execArgv, ...(args ?? process.argv.slice(1))]]
    process.once('exit', () => {
      spawn(program, all, { detached: true, stdio: 'ignore' }).on('error', () => {})
    })
  }

  /** Called by every new window. */
  windowOpened(window: QuittableWindow): void {
    this.windows.add(window)
    this.emit('browser-window-created', createEvent(), window)
  }

  windowClosed(window: QuittableWindow): void {
    if (!this.windows.delete(window) || this.windows.size > 0 || this.exitCode !== undefined) return
    if (this.quitting) this.finishQuitting()
    else if (!this.emit('window-all-closed')) this.quit()
  }

  /** The host or the page wants a window to stay that was asked to close. */
  windowStayed(): void {
    if (this.exitCode === undefined) this.quitting = false
  }

  getName(): string {
    return application.name
  }

  setName(name: string): void {
    application.name = name
  }

  get name(): string {
    return application.name
  }

  set name(name: string) {
    application.name = name
  }

  getVersion(): string {
    return application.version
  }

  getAppPath(): string {
    return application.folder
  }

  getPath = getPath
  setPath = setPath
  setAppLogsPath = setLogsPath

  /** Only Windows groups its windows by it. */
  setAppUserModelId(): void {}

  getLocale(): string {
    return 'zh-CN'
  }

  get userAgentFallback(): string {
    return defaultUserAgent()
  }

  set userAgentFallback(userAgent: string) {
    application.userAgent = userAgent
  }

  requestSingleInstanceLock(additionalData?: Record<string, unknown>): boolean {
    return this.lock.request(getPath('userData'), additionalData)
  }

  hasSingleInstanceLock(): boolean {
    return this.lock.held
  }

  releaseSingleInstanceLock(): void {
    this.lock.release()
  }

  private async start(): Promise<void> {
    // The host's main module may still be adding switches, paths and schemes.
    await setImmediate()
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.once(signal, () => this.quit())
    const browser = await engine()
    void browser.exited.then(() => {
      if (this.exitCode !== undefined) return
      // In Electron both are one program.
      console.error('The browser has ended, and the application with it')
      process.exit(1)
    })
    this.ready = true
    this.emit('ready', createEvent(), {})
  }

  private finishQuitting(): void {
    this.quitting = this.announce('will-quit')
    if (!this.quitting) return
    this.exitCode ??= 0
    void this.shutDown()
  }

  private async shutDown(): Promise<void> {
    if (this.ready) this.emit('quit', createEvent(), this.exitCode)
    const browser = runningEngine()
    // A browser that does not answer ends with this process.
    if (browser) await Promise.race([browser.close(), setTimeout(SHUTDOWN_LIMIT_MS)])
    this.lock.release()
    process.exit(this.exitCode)
  }

  /** False when a listener prevented it. */
  private announce(name: 'before-quit' | 'will-quit'): boolean {
    const event = createEvent()
    this.emit(name, event)
    return !event.defaultPrevented
  }
}

export const app = new Application()
