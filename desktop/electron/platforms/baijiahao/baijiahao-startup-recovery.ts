import type { OnErrorOccurredListenerDetails } from 'electron'
import { BAIJIAHAO_EDITOR } from '../../accounts/login-rules/platform-editors.ts'
import { isWithinDomains, parseSecureAddress } from '../../core/outside-address.ts'
import { BAIJIAHAO } from '../../core/settings/platforms.ts'
import { publishError, publishFail } from '../../publishing/publishing-error.ts'

const TRANSPORT_ERRORS = new Set([
  'net::ERR_TIMED_OUT',
  'net::ERR_CONNECTION_TIMED_OUT',
  'net::ERR_CONNECTION_RESET',
  'net::ERR_CONNECTION_CLOSED',
  'net::ERR_CONNECTION_REFUSED',
  'net::ERR_INTERNET_DISCONNECTED',
  'net::ERR_NETWORK_CHANGED',
  'net::ERR_NAME_NOT_RESOLVED',
  'net::ERR_ADDRESS_UNREACHABLE',
])
const MAIN_SCRIPT = /^\/store\/v2\/[\da-f]+\/fe-cms\/[\da-f]+\/js\/main\.[\da-f]+\.js$/u

const FAILED_TWICE =
  '百家号编辑页主脚本网络加载失败，自动重载一次后仍未恢复。请检查本机网络，稍后从 VYR 重新执行；本次尚未开始自动填写或提交。'
const ENDED = '百家号启动恢复已结束，请核对当前页面后重新处理任务。'

export type FailedRequest = Pick<
  OnErrorOccurredListenerDetails,
  'id' | 'url' | 'method' | 'resourceType' | 'error' | 'webContentsId' | 'frame'
>

export interface StartupInspection {
  ready?: boolean
  ambiguous?: boolean
  loading?: boolean
  editorPresent?: boolean
  startupReloaded?: boolean
}

export interface StartupRecoveryOptions {
  signal: AbortSignal
  loadEditor: () => Promise<void>
  inspect: () => Promise<StartupInspection>
  currentUrl: () => string
  /** Whether the main frame of this window's page made the request. */
  isOwnRequest: (request: FailedRequest) => boolean
}

/**
 * Reloads the editor once when the network has lost its main script. The chance ends for good as soon as
 * an editor shows, the page goes elsewhere, or anything is done to it: a reload never costs a draft.
 */
export class BaijiahaoStartupRecovery {
  private readonly options: StartupRecoveryOptions
  private readonly lifetime = new AbortController()
  private readonly stop: AbortSignal
  private readonly seenRequests = new Set<number>()
  /** While `loading`, the navigation of our own load has not begun yet. */
  private phase: 'idle' | 'loading' | 'open' | 'sealed' = 'idle'
  /** Counts the documents. */
  private revision = 0
  private scriptFailed = false
  private retried = false
  private inspection: Promise<StartupInspection> | undefined
  private reload: Promise<void> | undefined

  constructor(options: StartupRecoveryOptions) {
    this.options = options
    this.stop = AbortSignal.any([options.signal, this.lifetime.signal])
  }

  /** A navigation of the main frame has begun. */
  navigated(url: string, isInPlace: boolean): void {
    if (this.phase === 'idle' || this.phase === 'sealed') return
    this.revision += 1
    this.scriptFailed = false
    const isOurs = this.phase === 'loading' && !isInPlace && url === BAIJIAHAO_EDITOR
    this.phase = isOurs ? 'open' : 'sealed'
  }

  observeError(request: FailedRequest): void {
    const { currentUrl, isOwnRequest } = this.options
    if (this.phase !== 'open' || this.stop.aborted || this.seenRequests.has(request.id)) return
    if (!isBaijiahaoStartupScriptFailure(request) || currentUrl() !== BAIJIAHAO_EDITOR) return
    if (!isOwnRequest(request)) return
    this.seenRequests.add(request.id)
    this.scriptFailed = true
  }

  async loadEditor(): Promise<void> {
    this.stop.throwIfAborted()
    this.phase = this.phase === 'idle' ? 'loading' : 'sealed'
    await this.load()
  }

  /** Callers that ask at the same time share one inspection. */
  inspect(): Promise<StartupInspection> {
    this.inspection ??= this.inspectOnce().finally(() => (this.inspection = undefined))
    return this.inspection
  }

  /** Anything but the first load and an inspection. It never meets the document that a reload replaces. */
  async runAction<T>(action: () => Promise<T>): Promise<T> {
    this.phase = 'sealed'
    this.stop.throwIfAborted()
    await this.reload
    this.stop.throwIfAborted()
    return action()
  }

  dispose(): void {
    this.phase = 'sealed'
    this.lifetime.abort(publishError('BJH_WINDOW_CLOSED', ENDED))
  }

  private async inspectOnce(): Promise<StartupInspection> {
    this.stop.throwIfAborted()
    const { revision } = this
    const answer = await this.untilStopped(this.options.inspect())
    this.stop.throwIfAborted()
    if (answer.editorPresent || answer.ready || answer.ambiguous) this.phase = 'sealed'
    if (this.phase !== 'open' || this.revision !== revision) return answer
    if (this.options.currentUrl() !== BAIJIAHAO_EDITOR) {
      this.phase = 'sealed'
      return answer
    }
    if (answer.editorPresent !== false || answer.loading || !this.scriptFailed) return answer
    if (this.retried) {
      this.phase = 'sealed'
      publishFail('BJH_STARTUP_SCRIPT_NETWORK_FAILED', FAILED_TWICE)
    }
    this.retried = true
    this.scriptFailed = false
    this.phase = 'loading'
    this.reload = this.load().finally(() => (this.reload = undefined))
    await this.reload
    return { ready: false, loading: true, startupReloaded: true }
  }

  private async load(): Promise<void> {
    try {
      await this.untilStopped(this.options.loadEditor())
    } finally {
      if (this.phase === 'loading') this.phase = 'sealed'
    }
  }

  private untilStopped<T>(work: Promise<T>): Promise<T> {
    const { stop } = this
    return new Promise((resolve, reject) => {
      const onStop = () => reject(stop.reason as Error)
      stop.addEventListener('abort', onStop)
      void work.then(resolve, reject).finally(() => stop.removeEventListener('abort', onStop))
    })
  }
}

function isBaijiahaoStartupScriptFailure(request: FailedRequest): boolean {
  const { resourceType, method, error } = request
  if (resourceType !== 'script' || method !== 'GET' || !TRANSPORT_ERRORS.has(error)) return false
  const url = parseSecureAddress(request.url)
  if (!url || url.search || url.hash) return false
  return isWithinDomains(url.hostname, BAIJIAHAO.staticDomains) && MAIN_SCRIPT.test(url.pathname)
}
