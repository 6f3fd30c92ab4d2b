import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { expect, onTestFinished } from 'vitest'
import type { PlatformKey } from '#bridge/platforms.ts'
import { createDemoService } from '../../../service/app.ts'
import type { PublishTask } from '../../../service/families/publishing/publish-tasks.ts'
import { DEMO_IDS } from '../../../service/seed/accounts.ts'
import { signIn } from '../../../service/testing.ts'
import { storedLogin } from '../accounts/testing.ts'
import { CredentialVault } from '../accounts/vault/credential-vault.ts'
import type { HttpFetch } from '../core/http.ts'
import { plainEncryption, temporaryFolder } from '../core/testing.ts'
import type { ExecuteOptions, PublishingAdapter, Receipt } from './adapter-contract.ts'
import { createServiceRequest } from './channel/service-request.ts'
import type { PublishingJournalRecord, ReceiptCheckpoint } from './journal/journal-record.ts'
import { PublishingJournal } from './journal/publishing-journal.ts'
import type { PublishingManagerOptions, ResultRules } from './manager/manager-contract.ts'
import { PublishingManager } from './manager/publishing-manager.ts'
import { PublishingScenes } from './manager/publishing-scenes.ts'
import type { PublishingContext } from './publishing-context.ts'
import { publishFail } from './publishing-error.ts'
import { builtinPageScripts } from './scripts/page-scripts.ts'

/** Rules under which no result is looked for once an execution has ended. */
export const NO_RESULTS = lenientResults({
  platforms: {},
  createReceiptCheckpoint: () => null,
  readReceiptCheckpoint: () => null,
  canArmReceiptFollowup: () => false,
  canFollowReceipt: () => false,
})

const BUILTIN_SCRIPTS: PublishingManagerOptions['packStore'] = {
  resolveForTask: async (key) => builtinPageScripts(key as PlatformKey),
  restore: async ({ platformKey, sequence }) =>
    builtinPageScripts(platformKey as PlatformKey, sequence),
}

export const OWNER = DEMO_IDS.client
export const POST_URL = 'https://zhuanlan.zhihu.com/p/42'

export type PublishingScene = Awaited<ReturnType<typeof publishingScene>>
export type TestHost = ReturnType<PublishingScene['startHost']>
export type Execution = ExecuteOptions<{ title: string }>

/**
 * The stand-in service with a signed-in client and no tasks, and a computer's folder that outlives
 * its hosts. Service and hosts share one clock, which only `advance` moves.
 */
export async function publishingScene() {
  const folder = temporaryFolder()
  let time = Date.parse('2026-03-04T03:00:00.000Z')
  const now = () => time
  const service = createDemoService({ clock: now })
  const { store } = service
  const model = [...store.publishTasks.values()].find(({ status }) => status === 'queued')!
  store.publishTasks.clear()
  const { token } = await signIn(service, 'client')
  const vault = new CredentialVault({
    root: join(folder, 'vault'),
    encryption: plainEncryption,
    now: () => new Date(time).toISOString(),
  })
  const hosts: { manager: PublishingManager; journal: PublishingJournal }[] = []
  onTestFinished(async () => {
    for (const { manager } of hosts) manager.dispose()
    await Promise.allSettled(hosts.map(({ journal }) => journal.drain()))
  })

  /** The user signs in to the platform's account, for the first time or anew. */
  async function authorize(platformKey: PlatformKey = 'zhihu'): Promise<void> {
    time += 1
    store.platformAccounts.get(`demo-row-${platformKey}`)!.status = 'active'
    await vault.save(OWNER, {
      accountId: `demo-account-${platformKey}`,
      platformKey,
      accountName: '示例净水',
      cookies: storedLogin(platformKey),
      verifiedAt: new Date(time).toISOString(),
    })
  }

  /** A task that is due, for an account that this computer is signed in to. */
  async function addTask(changes: Partial<PublishTask> = {}): Promise<PublishTask> {
    const { platformKey = 'zhihu' } = changes
    const accountId = `demo-account-${platformKey}`
    if (!(await vault.read(OWNER, accountId))) await authorize(platformKey)
    const account = { platformKey, accountId, platformAccountId: `demo-row-${platformKey}` }
    const task = { ...model, ...account, id: randomUUID(), ...changes }
    store.publishTasks.set(task.id, task)
    return task
  }

  function startHost(options: Partial<PublishingManagerOptions> = {}) {
    const steps = new Steps()
    const ask: HttpFetch = async (url, init) => {
      const name = new URL(url).pathname.split('/').at(-1)
      steps.take(`send ${name}`)
      const reply = await service.fetch(url, init)
      steps.take(`hear ${name}`)
      return reply
    }
    const fetch: HttpFetch = (url, init) =>
      ask(url, init).catch((error: unknown) => {
        // That no answer comes is only known after a while.
        time += 20_000
        throw error
      })
    const { results = NO_RESULTS } = options
    const journal = new PublishingJournal({
      root: join(folder, 'journal'),
      readCheckpoint: results.readReceiptCheckpoint,
      encryption: {
        ...plainEncryption,
        encryptString(text) {
          steps.take(`save ${(JSON.parse(text) as PublishingJournalRecord).phase}`)
          return plainEncryption.encryptString(text)
        },
      },
    })
    const adapter = new ScriptedAdapter(steps)
    const scenes = new PublishingScenes()
    const diagnostics: Record<string, unknown>[] = []
    const manager = new PublishingManager({
      journal,
      vault,
      adapters: { zhihu: adapter, baijiahao: adapter, dayu: adapter, wechat_mp: adapter },
      claimReaders: [],
      results,
      packStore: BUILTIN_SCRIPTS,
      scenes,
      onDiagnostic: (event) => void diagnostics.push(event),
      startAllowed: () => true,
      now,
      repeatMs: 0,
      ...options,
    })
    hosts.push({ manager, journal })

    /** The login of one console window. */
    function login(): PublishingContext & { signOut: () => void } {
      const scopeId = randomUUID()
      const apiBase = 'http://127.0.0.1:8787'
      let hasEnded = false
      const assertCurrent = (): void => {
        if (hasEnded) publishFail('SESSION_CHANGED', '登录账号已变化，请重新打开审核')
      }
      const signOut = (): void => {
        hasEnded = true
        manager.detach(scopeId)
      }
      const request = createServiceRequest({
        apiBase,
        fetch,
        token,
        assertCurrent,
        onExpired: signOut,
      })
      return {
        ownerId: OWNER,
        scopeId,
        apiBase,
        request,
        assertCurrent,
        reviewRequired: false,
        signOut,
      }
    }
    const record = (taskId: string) => journal.read(OWNER, taskId)
    const context = login()
    return { manager, journal, adapter, scenes, diagnostics, steps, fetch, login, context, record }
  }

  const advance = (durationMs: number): void => void (time += durationMs)
  return { service, token, vault, folder, now, advance, authorize, addTask, startHost }
}

/** A job of the queue under a login. */
export function jobOf(
  login: PublishingContext,
  more: Partial<PublishingContext> = {},
): PublishingContext {
  return {
    ...login,
    scopeId: randomUUID(),
    parentScopeId: login.scopeId,
    receiptContext: login,
    ...more,
  }
}

/** All that a host does to disk, service and platform, by names such as "save review" or "send claim". */
export class Steps {
  readonly taken: string[] = []
  /** Runs before each step; if it throws, the step fails. */
  before: (step: string) => void = () => {}

  take(step: string): void {
    this.before(step)
    this.taken.push(step)
  }

  count(step: string): number {
    return this.taken.filter((taken) => taken === step).length
  }
}

/** Publishes as a real adapter would, unless a test gives it another `script`. */
export class ScriptedAdapter implements PublishingAdapter<{ title: string }> {
  stagedSubmission = true
  manualReceiptObservation = false
  script = (execution: Execution): Promise<Receipt> => this.publish(execution)
  private readonly steps: Steps

  constructor(steps = new Steps()) {
    this.steps = steps
  }

  async prepare({ article }: Pick<Execution, 'article'>): Promise<{ title: string }> {
    this.steps.take('prepare content')
    return { title: article.title }
  }

  execute(execution: Execution): Promise<Receipt> {
    execution.onWindowReady(() => true)
    return this.script(execution)
  }

  async publish(execution: Execution): Promise<Receipt> {
    execution.onStage('writing')
    await this.command(execution, 'fill')
    await execution.beforeSubmit()
    await this.command(execution, 'click')
    execution.onStage('verifying')
    await this.command(execution, 'public')
    return receiptOf(execution)
  }

  private async command({ pageScripts }: Execution, name: string): Promise<void> {
    await pageScripts.runtimeContext?.beforeCommand?.({ isLook: name === 'public' })
    this.steps.take(name)
  }
}

export function receiptOf({ article }: Pick<Execution, 'article'>, url = POST_URL): Receipt {
  return { url, contentHash: article.contentHash }
}

/** Equals any failure with this code. */
export function refusal(code: string): Error {
  return expect.objectContaining({ code }) as Error
}

/** Waits as an adapter does for a page: until the execution is stopped. */
export function untilStopped({ signal }: { signal: AbortSignal }): Promise<never> {
  return new Promise((_resolve, reject) => {
    const stop = () => reject(signal.reason as Error)
    if (signal.aborted) stop()
    else signal.addEventListener('abort', stop)
  })
}

/** Rules by which Zhihu is rechecked, and any `{ url }` is a candidate for a checkpoint. */
export function lenientResults(changes: Partial<ResultRules> = {}): ResultRules {
  return {
    platforms: { zhihu: { publicUrl: (address) => address } },
    createReceiptCheckpoint(candidate, { claim, credentialSavedAt = '' }) {
      if (!claim || !('url' in candidate)) return null
      const { platformKey, accountId, platformAccountId } = claim.task
      const account = { platformKey, accountId, platformAccountId, credentialSavedAt }
      return { version: 1, ...account, attempt: claim.attempt, url: String(candidate.url) }
    },
    readReceiptCheckpoint: (value) => value as ReceiptCheckpoint,
    canArmReceiptFollowup: () => true,
    canFollowReceipt: () => true,
    recheckResult: async ({ record }) => receiptOf(record.claim!),
    ...changes,
  }
}
