/*
 * Checks the two gates that a publishing pack passes. The manifest must be well formed and signed
 * with a known key; the pack's bytes must then match the manifest's item in size and hash before
 * they are parsed, and in identity after that. The refusal cases mostly spoil valid data in one
 * place, so that the expected words show which check refused it.
 */
import { generateKeyPairSync, sign } from 'node:crypto'
import { describe, expect, test } from 'vitest'
import type { PlatformKey } from '#bridge/platforms.ts'
import { packHash } from '../../packs/page-pack-codec.ts'
import { readPackContents, validateManifest, verifyManifest } from './publishing-pack-contract.ts'
import { BUILTIN_PUBLISHING_WORKFLOWS } from './publishing-workflow.ts'
import { BUILTIN_PUBLISHING_RUNTIME } from './runtime-policy.ts'
import { samplePack } from './testing.ts'

const IDENTITY = { platformKey: 'sohu', contract: 4, sequence: 1 }
/**
 * The hash has the right form but fits no pack used here. Manifest checks look only at its form,
 * and the last test uses it as a plausible but wrong hash.
 */
const ITEM = { ...IDENTITY, sha256: 'a'.repeat(64), bytes: 9 }
const SOURCE = '() => 1'

/**
 * A change replaces a whole top-level member. Equal changes give equal bytes, so a signature made
 * over one call's result also fits another's.
 */
const manifestOf = (changes: object = {}) =>
  Buffer.from(
    JSON.stringify({
      schema: 1,
      keyId: 'key',
      issuedAt: '2026-10-13T08:00:00Z',
      packs: [ITEM],
      ...changes,
    }),
  )

describe('a manifest', () => {
  // The repeated item has another sequence and still counts as a duplicate, since both give the
  // key `sohu:4`. `useBuiltin: false` is refused despite a valid hash and size: only `true` or no
  // member at all will do.
  test.each<[object, string]>([
    [{ schema: 2 }, '清单格式无效'],
    [{ keyId: '../key' }, '清单格式无效'],
    [{ issuedAt: 'Oct 13 2026' }, '清单格式无效'],
    [{ packs: [{ ...ITEM, platformKey: 'deepseek' }] }, '清单条目无效'],
    [{ packs: [{ ...ITEM, sequence: 0 }] }, '清单条目无效'],
    [{ packs: [ITEM, { ...ITEM, sequence: 2 }] }, '清单条目重复'],
    [{ packs: [{ ...IDENTITY, useBuiltin: true, bytes: 9 }] }, '撤回条目无效'],
    [{ packs: [{ ...ITEM, useBuiltin: false }] }, '清单哈希或大小无效'],
    [{ packs: [{ ...ITEM, sha256: '../state' }] }, '清单哈希或大小无效'],
    [{ packs: [{ ...ITEM, bytes: 4 * 1024 * 1024 + 1 }] }, '清单哈希或大小无效'],
  ])('with %j is refused', (changes, words) => {
    expect(() => validateManifest(manifestOf(changes))).toThrow(`发布脚本包${words}`)
  })

  test('may fill 64 KiB and no more', () => {
    // JSON allows trailing spaces, so padding changes the manifest's size and not its meaning. The
    // text is ASCII, so characters and bytes agree.
    const padded = (length: number) => Buffer.from(manifestOf().toString().padEnd(length))
    expect(validateManifest(padded(65_536)).packs).toEqual([ITEM])
    expect(() => validateManifest(padded(65_537))).toThrow('清单过大或为空')
  })

  const vendor = generateKeyPairSync('ed25519')
  const keys = { key: vendor.publicKey.export({ type: 'spki', format: 'pem' }).toString() }
  // The signature covers the raw bytes, not their base64 form. Ed25519 does its own hashing, hence
  // null in place of a digest name.
  const envelope = (bytes: Buffer, signature = sign(null, bytes, vendor.privateKey)) => ({
    manifest: bytes.toString('base64'),
    signature: signature.toString('base64'),
  })
  const signature = sign(null, manifestOf(), vendor.privateKey)
  const forgery = sign(null, manifestOf(), generateKeyPairSync('ed25519').privateKey)

  test("counts under the vendor's signature", () => {
    expect(verifyManifest(envelope(manifestOf()), keys).manifest.packs).toEqual([ITEM])
  })

  // The name `toString` passes as a key id and its envelope is correctly signed, but a plain
  // lookup in `keys` would find the method inherited from Object.prototype.
  test.each<[string, unknown, string]>([
    ["another's signature", envelope(manifestOf(), forgery), '签名无效'],
    ['changes since it was signed', envelope(manifestOf({ packs: [] }), signature), '签名无效'],
    ['a short signature', envelope(manifestOf(), signature.subarray(1)), '签名无效'],
    ['a key that every object has', envelope(manifestOf({ keyId: 'toString' })), '签名密钥未知'],
    ['no envelope', [], '清单响应无效'],
  ])('with %s does not', (_what, given, words) => {
    expect(() => verifyManifest(given, keys)).toThrow(`发布脚本包${words}`)
  })
})

describe('a pack', () => {
  // `content` is spread last, so a member such as `sequence` in it overrides the pack's own while
  // the item keeps the original. Size and hash come from the final bytes, so such a pack gets past
  // those checks and fails at the one under test.
  function read(platformKey: PlatformKey, changes: object, itemChanges: object = {}) {
    const { content, ...identity } = samplePack(platformKey, 1, changes)
    const bytes = Buffer.from(JSON.stringify({ schema: 1, ...identity, ...content }))
    const item = { ...identity, sha256: packHash(bytes), bytes: bytes.length, ...itemChanges }
    return readPackContents(bytes, item)
  }

  test('fills the slots that its platform has, for good', () => {
    const functions = { readPageData: SOURCE, isolated: { 'layout-read': SOURCE } }
    const contents = read('xiaohongshu', { functions })
    expect(contents).toEqual({
      functions: {
        readPageData: { source: SOURCE },
        isolated: { 'layout-read': { source: SOURCE } },
      },
      runtime: BUILTIN_PUBLISHING_RUNTIME,
      workflow: BUILTIN_PUBLISHING_WORKFLOWS.xiaohongshu,
    })
    const { isolated, readPageData } = contents.functions
    expect([contents, contents.functions, isolated, readPageData].every(Object.isFrozen)).toBe(true)
    // Only the names inside `isolated` are checked, so an empty record passes even on a platform
    // without isolated commands.
    expect(read('toutiao', { functions: { isolated: {} } }).functions).toEqual({ isolated: {} })
  })

  test.each<[PlatformKey, object, string]>([
    ['zhihu', { sequence: 2 }, '内容或契约无效'],
    ['zhihu', { contract: 2 }, '内容或契约无效'],
    ['zhihu', { platformKey: 'csdn' }, '内容或契约无效'],
    ['zhihu', { sourceRevision: 'main' }, '内容或契约无效'],
    ['zhihu', { functions: { readPageData: SOURCE } }, '函数槽位无效'],
    ['zhihu', { functions: { isolated: { 'layout-read': SOURCE } } }, '隔离命令不在白名单'],
    ['xiaohongshu', { functions: { isolated: { guard: SOURCE } } }, '隔离命令不在白名单'],
    ['xiaohongshu', { functions: { isolated: [] } }, '隔离命令无效'],
    ['zhihu', { functions: { command: 'alert(1)' } }, '函数源码无效'],
    ['zhihu', { runtime: { schema: 1 } }, '发布异常处理规则无效'],
  ])('for %s with %j is refused', (platformKey, changes, words) => {
    expect(() => read(platformKey, changes)).toThrow(words)
  })

  test('needs a plan', () => {
    // JSON.stringify drops an undefined member, so the pack arrives with no plan at all.
    expect(() => read('zhihu', { workflow: undefined })).toThrow(
      expect.objectContaining({ code: 'PUBLISHING_WORKFLOW_INVALID' }),
    )
  })

  test.each([{ bytes: 9 }, { sha256: ITEM.sha256 }])('is not the signed one with %j', (item) => {
    expect(() => read('zhihu', {}, item)).toThrow('大小或哈希不符')
  })
})
