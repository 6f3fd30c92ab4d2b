/*
 * Packs bundles with encodeDiagnosticBundle and checks the result against plain JSON.stringify,
 * gunzip and SHA-256. The helpers build a bundle around one LongText of a chosen size, which
 * decides whether a test is about the cutting into parts, the sharing of the event loop or the
 * size limits.
 */
import { randomBytes } from 'node:crypto'
import { gunzipSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { sha256 } from '../../core/digest.ts'
import { BUNDLE_PART_CHARS } from './bundle-limits.ts'
import { LongText } from './long-text.ts'
import { encodeDiagnosticBundle, type RawBundle } from './page-bundle.ts'
import { countTurns } from '../testing.ts'

const MIB = 1024 * 1024

function bundleOf(schema: 1 | 2, html: LongText): RawBundle {
  return {
    schema,
    capturedAt: '2026-01-01T00:00:00.000Z',
    platformKey: 'zhihu',
    pageScripts: undefined,
    documents: [{ frame: 0, url: '', html, truncated: false }],
    resources: [],
    omissions: [],
    complete: true,
    redacted: true,
  }
}

/**
 * Counts UTF-8 bytes and may overshoot by less than one piece. An empty piece would loop forever,
 * since `add` ignores it.
 */
function longText(piece: string, bytes: number): LongText {
  const text = new LongText()
  while (text.bytes < bytes) text.add(piece)
  return text
}

test('packs the JSON text of a bundle into parts', async () => {
  // Noise hardly packs, so that there are several parts.
  const noise = randomBytes(600_000).toString('base64')
  // Three pieces of 800,013 bytes. The noise repeats too far apart for gzip's 32 KiB window to
  // find it again.
  const html = longText(`"中文😀"\n${noise}`, 2 * MIB)
  const bundle = await encodeDiagnosticBundle(bundleOf(2, html))
  const raw = gunzipSync(Buffer.from(bundle.data.join(''), 'base64'))
  const text = Buffer.concat(html.pieces).toString()
  const documents = [{ frame: 0, url: '', html: text, truncated: false }]
  // Compared outside `expect`, so that a failure doesn't print megabytes of difference.
  expect(raw.toString() === JSON.stringify({ ...bundleOf(2, html), documents })).toBe(true)
  expect(bundle).toEqual({
    schema: 2,
    encoding: 'gzip-base64',
    sha256: sha256(raw),
    rawBytes: raw.length,
    data: expect.any(Array) as unknown,
  })
  const lengths = bundle.data.map((part) => part.length)
  // The right side only supplies as many full lengths as there are parts before the last.
  expect(lengths.slice(0, -1)).toEqual(lengths.slice(1).map(() => BUNDLE_PART_CHARS))
  expect(lengths.length).toBeGreaterThan(2)
})

test('packs 100 MiB beside other work', async () => {
  // Escaping two quotes and a line break turns 13 bytes into 16, so the JSON comes to about 123
  // MiB.
  const bundle = bundleOf(2, longText('"中文😀"\n'.repeat(2000), 100 * MIB))
  const turns = await countTurns(async () => {
    const { rawBytes } = await encodeDiagnosticBundle(bundle)
    expect(rawBytes).toBeGreaterThan(100 * MIB)
  })
  expect(turns).toBeGreaterThan(1000)
})

test('refuses what exceeds the form', async () => {
  // Repeated letters pack to almost nothing, so it is the raw size that schema 1 refuses.
  const html = longText('a'.repeat(1000), 12 * MIB)
  await expect(encodeDiagnosticBundle(bundleOf(1, html))).rejects.toMatchObject({
    code: 'BUNDLE_TOO_LARGE',
  })
  expect(await encodeDiagnosticBundle(bundleOf(2, html))).toMatchObject({ schema: 2 })
})
