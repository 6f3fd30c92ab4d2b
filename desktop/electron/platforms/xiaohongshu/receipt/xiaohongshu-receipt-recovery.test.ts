import { randomUUID } from 'node:crypto'
import { expect, test, vi } from 'vitest'
import { contentHash } from '../../../publishing/content/content-hash.ts'
import type { PublishingJournalRecord } from '../../../publishing/journal/journal-record.ts'
import { builtinPageScripts } from '../../../publishing/scripts/page-scripts.ts'
import { NOTE } from '../shared/testing.ts'
import { NOTE_ORIGIN } from '../xiaohongshu-addresses.ts'
import type { CreatorWindow } from './creator-verifier.ts'
import type { ReadOnlyWindow } from './read-only-window.ts'
import { XIAOHONGSHU_CHECKPOINTS as format } from './receipt-checkpoint.ts'
import { recoverXiaohongshuReceipt, type RecoveryOptions } from './xiaohongshu-receipt-recovery.ts'
import { creatorCentre, type CentreChanges } from './testing.ts'

const title = `${NOTE.title} `
const html = `<p>${NOTE.caption} #话题</p>`
const prepared = { title: NOTE.title, html, images: [{ marker: 'one' }] }
const receipt = {
  url: `${NOTE_ORIGIN}/explore/${NOTE.noteId}`,
  contentHash: contentHash(title, html),
}
const fields = { nonce: randomUUID(), ...NOTE, ...receipt }

function recordWith({ leaseToken = 'lease', declareAI = true } = {}) {
  const task = {
    id: 't',
    platformKey: 'xiaohongshu',
    accountId: 'a',
    platformAccountId: 'p',
    title,
    declareAI,
  }
  const article = { title, content: html, contentHash: receipt.contentHash }
  const ids = { ownerId: 'o', taskId: 't', deviceId: 'd', requestId: 'r' }
  const claim = { attempt: 1, leaseToken, task, article }
  return {
    ...ids,
    phase: 'executing',
    credentialSavedAt: '2025-12-31T00:00:00.000Z',
    claim,
  } as PublishingJournalRecord
}

const checkpoint = format.create(format.createCandidate(fields), recordWith(), prepared)

function recovery(changes?: CentreChanges, options?: Partial<RecoveryOptions>) {
  vi.spyOn(console, 'log').mockReturnValue()
  const { page, browser, loads } = creatorCentre(changes)
  const ending: string[] = []
  const isGuarded = () => page.isPrevented('before-input-event')
  Object.assign(browser.window, {
    isDestroyed: () => false,
    destroy: () => ending.push(isGuarded() ? 'destroyed behind the barrier' : 'destroyed'),
  })
  const readOnly = {
    ...browser,
    diagnostic: () => ({}),
    collectFailureBundle: async () => 'bundle',
    dispose: async () => void ending.push('wiped'),
  }
  const outcome = recoverXiaohongshuReceipt({
    checkpoint: checkpoint as RecoveryOptions['checkpoint'],
    cookies: [],
    pageScripts: builtinPageScripts('xiaohongshu'),
    signal: new AbortController().signal,
    assertCurrent() {},
    pollMs: 0,
    openWindow: async () => readOnly as unknown as ReadOnlyWindow,
    ...options,
  })
  return { outcome, loads, ending, isGuarded }
}

test('a checkpoint holds for its own note, content and lease alone', () => {
  const stored: object = JSON.parse(JSON.stringify(checkpoint))
  expect(format.read(stored, recordWith())).toMatchObject({ version: 2, ...fields })
  expect(format.read(stored, recordWith({ leaseToken: 'another' }))).toBeNull()
  expect(
    format.read({ ...stored, postedIds: NOTE.postedIds.toReversed() }, recordWith()),
  ).toBeNull()
  expect(
    format.create(format.createCandidate(fields), recordWith({ declareAI: false }), prepared),
  ).toBeNull()
  expect(
    format.create(format.createCandidate({ ...fields, caption: '' }), recordWith(), prepared),
  ).toBeNull()
  for (const broken of [{ url: `${receipt.url}/` }, { postedIds: [] }, { postedIds: ['a/../b'] }]) {
    expect(() => format.createCandidate({ ...fields, ...broken })).toThrow(
      'Invalid Xiaohongshu receipt candidate',
    )
  }
})

test("a recovery answers the checkpoint's receipt, and its page goes before its barrier", async () => {
  const { outcome, ending, isGuarded } = recovery()
  expect(await outcome).toEqual(receipt)
  expect([ending, isGuarded()]).toEqual([['destroyed behind the barrier', 'wiped'], false])
})

test('a copy of a checkpoint opens nothing', async () => {
  const { outcome, ending } = recovery(
    {},
    { checkpoint: { version: 2, ...checkpoint, ...receipt } },
  )
  await expect(outcome).rejects.toMatchObject({ code: 'RECEIPT_RECOVERY_UNAVAILABLE' })
  expect(ending).toEqual([])
})

test('a difference, a stop and the time limit are told apart', async () => {
  await expect(recovery({ bind: {} }).outcome).rejects.toMatchObject({
    code: 'XHS_PUBLICATION_UNCONFIRMED',
    diagnostic: { creatorReason: 'creator-declaration-mismatch', pageBundle: 'bundle' },
  })
  // The next look may end like this one, and each copy of the page costs its user's line.
  await expect(recovery({ response: { status: 503 } }).outcome).rejects.toHaveProperty(
    'diagnostic',
    { creatorReason: 'http-unconfirmed' },
  )
  const stop = new AbortController()
  const stopped = recovery({ onEditPage: () => stop.abort() }, { signal: stop.signal })
  await expect(stopped.outcome).rejects.toMatchObject({ code: 'EXECUTION_STOPPED' })
  const late = recovery({ lists: [[]] }, { timeoutMs: 20 })
  await expect(late.outcome).rejects.toMatchObject({ code: 'XHS_RECOVERY_UNCONFIRMED' })
})

test.each<[string, (browser: CreatorWindow) => Promise<unknown>]>([
  ['XHS_RECOVERY_URL_CHANGED', (browser) => browser.load(receipt.url)],
  ['XHS_RECOVERY_ACTION_BLOCKED', (browser) => browser.command('fill' as never, {} as never)],
  ['XHS_RECOVERY_ACTION_BLOCKED', (browser) => browser.clickCommand('submit-target' as never)],
  ['XHS_RECOVERY_UNCONFIRMED', async () => {}],
])('a verifier that does anything but verify meets %s', async (code, stray) => {
  const createVerifier = (browser: CreatorWindow) => ({
    verify: () => stray(browser).then(() => ({ matches: true, reason: 'other' })),
    dispose() {},
  })
  const { outcome, loads } = recovery({}, { createVerifier })
  await expect(outcome).rejects.toMatchObject({ code })
  expect(loads).toEqual([])
})
