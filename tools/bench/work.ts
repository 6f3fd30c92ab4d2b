import { app, safeStorage } from 'electron'
import { CredentialVault } from '../../desktop/electron/accounts/vault/credential-vault.ts'
import { httpFetch } from '../../desktop/electron/core/http.ts'
import { AutomaticDiagnostics } from '../../desktop/electron/diagnostics/outbox/automatic-diagnostics.ts'
import { collectDiagnosticBundle } from '../../desktop/electron/diagnostics/bundles/bundle-capture.ts'
import type { JournalStamp } from '../../desktop/electron/publishing/journal/journal-record.ts'
import { PublishingJournal } from '../../desktop/electron/publishing/journal/publishing-journal.ts'
import { DesktopUpdater } from '../../desktop/electron/update/desktop-updater.ts'

/**
 * Heavy work of the host that nobody can set off from outside. It is built apart and loaded into the
 * running client, which has no switches for this.
 */

const inProfile = (name: string) => `${app.getPath('userData')}/${name}`

export async function storeAccounts({ ownerId = '', count = 0 }): Promise<void> {
  const root = inProfile('platform-credentials')
  const vault = new CredentialVault({ root, encryption: safeStorage })
  const cookies = Array.from({ length: 25 }, (_, index) => ({
    name: `cookie-${index}`,
    value: 'x'.repeat(200),
    domain: '.ctrip.com',
    path: '/',
  }))
  for (let index = 0; index < count; index++) {
    await vault.save(ownerId, {
      accountId: `account-${index}`,
      platformKey: 'ctrip',
      accountName: `账号 ${index}`,
      cookies,
      verifiedAt: new Date().toISOString(),
    })
  }
}

/** The records that the publication of these tasks would have left. */
export async function storeFinishedTasks({
  ownerId = '',
  task = {},
  taskIds = [''],
}): Promise<void> {
  const root = inProfile('publishing-journal')
  const journal = new PublishingJournal<JournalStamp & typeof FINISHED & { claim: object }>({
    root,
    encryption: safeStorage,
  })
  const article = {
    title: '净水器滤芯多久换一次',
    content: '<p>滤芯不是坏了才换。</p>'.repeat(300),
  }
  for (const id of taskIds) {
    const claim = { attempt: 1, leaseToken: 'lease', task: { ...task, id }, article }
    await journal.write(ownerId, id, { ...FINISHED, claim })
  }
}

const FINISHED = { deviceId: 'device', requestId: 'nonce', phase: 'done' }

let page = ''

/** A page of this text, over and over. */
export function openPage({ text = '', bytes = 0 }): void {
  page = Buffer.alloc(bytes, text).toString('latin1')
}

/** Captures the open page and brings it to the service. */
export async function reportPage({ apiBase = '', ownerId = '', token = '' }): Promise<void> {
  const pageBundle = await collectDiagnosticBundle({
    platformKey: 'zhihu',
    snapshot: () => ({ schema: 1, documents: [{ frame: 0, url: '', html: page }] }),
  })
  const outbox = new AutomaticDiagnostics({
    apiBase,
    folder: inProfile('bench-outbox'),
    encryption: safeStorage,
    clientInfo: {},
    detailFilters: {},
    fetch: httpFetch,
    schedule: false,
  })
  outbox.bind(1, { ownerId, token })
  await outbox.record(1, {
    kind: 'publishing',
    platformKey: 'zhihu',
    taskId: crypto.randomUUID(),
    attempt: 1,
    stage: 'execution',
    code: 'ZH_FILL_FAILED',
    details: { pageBundle },
  })
  for (let passes = 0; !(await outbox.flushForSender(1)); passes++) {
    if (passes > 100) throw new Error('the page did not arrive')
  }
  outbox.dispose()
}

export async function fetchUpdate({ apiBase = '', keys = {} }): Promise<void> {
  const updater = new DesktopUpdater({
    root: inProfile('bench-updates'),
    apiBase,
    installed: { revision: 'a'.repeat(40), publishedAt: '2026-01-01T00:00:00.000Z', version: '0' },
    supported: true,
    channel: 'linux-x64-appimage',
    confirm: async () => false,
    launch: async () => {},
    getBlockReason: () => undefined,
    keys,
  })
  const { status } = await updater.check()
  if (status !== 'ready') throw new Error(`the update is not ready: ${status}`)
}
