/*
 * Checks that a packed failure bundle outlives a restart and reaches a service part by part. Most
 * spool tests write with one DiagnosticBundleCache and read with another on the same folder, so
 * what the second finds comes from files. The upload tests let uploadDiagnosticBundle draw its
 * parts from such a cache and answer it with a closure that counts parts. The steps recorded there
 * show where an upload went on, paused or stopped.
 */
import { readdirSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, describe, expect, test } from 'vitest'
import { sha256 } from '../../core/digest.ts'
import { keyring, temporaryFolder } from '../../core/testing.ts'
import { DiagnosticBundleCache } from './bundle-cache.ts'
import { BUNDLE_PART_CHARS } from './bundle-limits.ts'
import { uploadDiagnosticBundle } from './bundle-upload.ts'
import type { PageFailureBundle } from './page-bundle.ts'

const OWNER = 'owner'
const REPORT = 'report'
/**
 * Has the 64 hex digits of a SHA-256 but isn't the digest of the data: the uploader compares it
 * with the replies and never recomputes it from the parts.
 */
const DIGEST = 'ab'.repeat(32)
const DAY_MS = 24 * 60 * 60 * 1000

/** Large bundles of the given part lengths, small ones without any. */
function bundle(...lengths: number[]): PageFailureBundle {
  const data = lengths.length > 0 ? lengths.map((length) => 'A'.repeat(length)) : ['AAAA']
  const schema = lengths.length > 0 ? 2 : 1
  return { schema, encoding: 'gzip-base64', sha256: DIGEST, rawBytes: 100, data }
}
const parts = (count: number) => bundle(...Array.from({ length: count }, () => BUNDLE_PART_CHARS))

let folder: string
beforeEach(() => {
  folder = temporaryFolder()
})

/** What a host finds that starts now. */
const cache = (clock = Date.now) =>
  new DiagnosticBundleCache({ folder, encryption: keyring, clock })
const files = () => readdirSync(join(folder, 'page-bundles'))

describe('the spool', () => {
  test('keeps a large bundle in the parts that it will be sent in, over a restart', async () => {
    await cache().put(OWNER, REPORT, bundle(BUNDLE_PART_CHARS, BUNDLE_PART_CHARS, 1))
    expect(files()).toHaveLength(4)
    const next = cache()
    expect(await next.get(OWNER, REPORT)).toEqual({
      schema: 2,
      encoding: 'gzip-base64',
      sha256: DIGEST,
      rawBytes: 100,
      encodedBytes: 2 * BUNDLE_PART_CHARS + 1,
      partCount: 3,
    })
    expect(await next.part(OWNER, REPORT, 2)).toBe('A')
    expect(await next.get('somebody-else', REPORT)).toBeNull()
    await next.remove(OWNER, REPORT)
    expect(files()).toEqual([])
  })

  test('finds what an earlier client kept in one piece', async () => {
    // Putting and removing leaves the folder behind, without which the direct write below would
    // fail.
    await cache().put(OWNER, REPORT, bundle())
    await cache().remove(OWNER, REPORT)
    // One string instead of a list, and no `chunked` mark, so parseBundleTransfer alone would turn
    // it down.
    const whole = { ...bundle(), data: 'AAAA' }
    const name = `${sha256(`${OWNER}:${REPORT}`)}.bin`
    writeFileSync(join(folder, 'page-bundles', name), keyring.encryptString(JSON.stringify(whole)))
    expect(await cache().get(OWNER, REPORT)).toMatchObject({ schema: 1, partCount: 1 })
    expect(await cache().part(OWNER, REPORT, 0)).toBe('AAAA')
    await cache().remove(OWNER, REPORT)
    expect(files()).toEqual([])
  })

  test('forgets bundles after a week, and leaves files alone that are not its own', async () => {
    await cache().put(OWNER, REPORT, bundle())
    // Shares the extension but not the digest as its name, so clearing by extension alone would
    // delete it.
    writeFileSync(join(folder, 'page-bundles', 'notes.bin'), '')
    const old = files()
    const lastWeek = new Date(Date.now() - 7.1 * DAY_MS)
    for (const name of old) utimesSync(join(folder, 'page-bundles', name), lastWeek, lastWeek)
    expect(await cache().get(OWNER, REPORT)).toBeNull()
    await cache().put(OWNER, 'another-report', bundle())
    // A bundle takes one file more than it has parts: two for the new report, and notes.bin makes
    // three.
    expect(files()).toHaveLength(3)
    expect(files().filter((name) => old.includes(name))).toEqual(['notes.bin'])
  })

  test('fills no more than its share of the memory, without a folder to write to', async () => {
    const spool = new DiagnosticBundleCache({ folder: undefined, encryption: keyring })
    await spool.put(OWNER, 'older', parts(40))
    await spool.put(OWNER, 'newer', parts(40))
    expect(await spool.part(OWNER, 'older', 39)).not.toBeNull()
    // Of the 80 parts put, the first is gone while part 39 of the same bundle is still there, so
    // room is made by parts and not by whole bundles.
    expect(await spool.part(OWNER, 'older', 0)).toBeNull()
    expect(await spool.part(OWNER, 'newer', 0)).not.toBeNull()
  })
})

describe('the upload', () => {
  /** A service that has some parts and may answer wrongly. */
  async function upload(
    given: PageFailureBundle,
    { has = 0, answer = {}, lost }: { has?: number; answer?: object; lost?: number } = {},
  ) {
    const spool = cache()
    await spool.put(OWNER, REPORT, given)
    const sent: unknown[] = []
    // Lives outside `run`, so a second call meets a service that still has the parts of the first.
    let nextPart = has
    const run = async () =>
      uploadDiagnosticBundle({
        bundle: (await spool.get(OWNER, REPORT))!,
        getPart: async (index) => (index === lost ? null : spool.part(OWNER, REPORT, index)),
        async request({ action, index }) {
          // Part 0 is recorded as 0, since `??` passes over null and undefined only. A small
          // bundle's body has neither field and leaves undefined.
          sent.push(index ?? action)
          // Counted before the reply, because the uploader expects nextPart to be index + 1 after
          // a part.
          if (action === 'part') nextPart++
          const uploaded = action === 'commit'
          // The given answer comes last and so overrides the honest fields in every reply, the one
          // to "status" included.
          return { sourceSha256: DIGEST, nextPart, uploaded, sha256: DIGEST, ...answer }
        },
      })
    return { sent, run }
  }

  test('sends a small bundle in one request', async () => {
    const { sent, run } = await upload(bundle())
    expect(await run()).toBe(true)
    expect(sent).toEqual([undefined])
  })

  test('goes on with the part that the service asks for', async () => {
    const { sent, run } = await upload(parts(3), { has: 2 })
    expect(await run()).toBe(true)
    expect(sent).toEqual(['status', 2, 'commit'])
  })

  test('makes room for other reports after eight parts', async () => {
    const { sent, run } = await upload(parts(20))
    // With the default budget of 8 the runs send parts 0 to 7, 8 to 15 and 16 to 19; only the last
    // gets as far as the commit.
    expect([await run(), await run(), await run()]).toEqual([false, false, true])
    expect(sent.filter((step) => typeof step === 'number')).toEqual([...Array(20).keys()])
    expect(sent.at(-1)).toBe('commit')
  })

  // Most of these fail at the status request. A nextPart of 2 is within 0 to 3 and passes there;
  // part 2 is sent, and the reply that still says 2 instead of 3 is refused.
  test.each<[string, object]>([
    ['another bundle', { sourceSha256: 'cd'.repeat(32) }],
    ['a part that does not exist', { nextPart: 4 }],
    ['a part that was skipped', { nextPart: 2 }],
    ['no word whether all is there', { uploaded: 'yes' }],
    ['success without the digest of what it stored', { uploaded: true, nextPart: 3, sha256: '' }],
    ['success before the last part', { uploaded: true, nextPart: 1 }],
  ])('does not trust an answer that names %s', async (_what, answer) => {
    const { run } = await upload(parts(3), { answer })
    await expect(run()).rejects.toMatchObject({ code: 'INVALID_BUNDLE_ACK' })
  })

  test('never passes a damaged bundle off as whole', async () => {
    const { sent, run } = await upload(parts(3), { lost: 1 })
    await expect(run()).rejects.toMatchObject({ code: 'BUNDLE_UNAVAILABLE' })
    // The missing part is noticed before its request is made, so neither part 1 nor a commit goes
    // out.
    expect(sent).toEqual(['status', 0])
    // The service has the only part already, so the loop is skipped, and the commit that still
    // answers false ends the upload.
    const unconfirmed = await upload(parts(1), { has: 1, answer: { uploaded: false } })
    await expect(unconfirmed.run()).rejects.toMatchObject({ code: 'BUNDLE_NOT_DELIVERED' })
  })
})
