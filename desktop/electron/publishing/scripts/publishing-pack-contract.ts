/** What a signed publishing pack may hold, and how it is known to be the vendor's. */
import { isPlatformKey, type PlatformKey } from '#bridge/platforms.ts'
import { isRecord, isWhole } from '#bridge/shapes.ts'
import { membersOf } from '../../core/foreign-data.ts'
import {
  isPackHash,
  isTimeText,
  MANIFEST_MAX_BYTES,
  PACK_MAX_BYTES,
  packHash,
  pageFunctionSource,
} from '../../packs/page-pack-codec.ts'
import type { PackItem, PackManifest } from '../../packs/page-pack.ts'
import { openSignedManifest } from '../../packs/signed-manifest.ts'
import { functionSlotsOf, isolatedCommandsOf } from './page-function-slots.ts'
import type { PackFunction, PublishingPackContents } from './page-scripts.ts'
import { validatePublishingWorkflow } from './publishing-workflow.ts'
import { validatePublishingRuntime } from './runtime-policy.ts'

/**
 * From 1 to 80 ASCII letters, digits, `_` or `-`. Dots and slashes fail, so `../key` is no key id.
 */
const KEY_ID = /^[\w-]{1,80}$/u
/**
 * Forty lower-case hex digits; a branch name such as `main` fails.
 */
const REVISION = /^[\da-f]{40}$/u

export interface PublishingManifest extends PackManifest {
  keyId: string
}

/**
 * The shared opener gets the parser and the way to refuse from here, so its refusals carry the
 * same prefix as the ones below.
 */
export function verifyManifest(envelope: unknown, keys: Readonly<Record<string, string>>) {
  const refuse = (words: string): never => {
    throw packError(words)
  }
  return openSignedManifest(envelope, keys, { parse: validateManifest, refuse })
}

/** One bad item refuses the whole manifest. */
export function validateManifest(bytes: Buffer): PublishingManifest {
  // Comes before the parsing, so that an oversized body is never decoded.
  if (!isWhole(bytes.length, 1, MANIFEST_MAX_BYTES)) throw packError('清单过大或为空')
  const { schema, keyId, issuedAt, packs } = parseRecord(bytes)
  const hasKeyId = typeof keyId === 'string' && KEY_ID.test(keyId)
  if (schema !== 1 || !hasKeyId || !isTimeText(issuedAt) || !Array.isArray(packs)) {
    throw packError('清单格式无效')
  }
  const seen = new Set<string>()
  const items = packs.map((item: unknown) => {
    const identity = isRecord(item) && findIdentity(item)
    if (!identity) throw packError('清单条目无效')
    // A platform may have one item per contract: `sohu:3` and `sohu:4` can stand side by side, but
    // a second `sohu:4` is refused whatever its sequence.
    const key = `${identity.platformKey}:${identity.contract}`
    if (seen.has(key)) throw packError('清单条目重复')
    seen.add(key)
    // Rebuilt from the checked members alone, so that unknown ones in the JSON go no further.
    return { ...identity, ...parseDelivery(item) }
  })
  // `issuedAt` has to be well formed but is not handed on.
  return { keyId, packs: items }
}

/** The contents of the pack that an item of a verified manifest names. Nobody can change them. */
export function readPackContents(bytes: Buffer, item: PackItem): PublishingPackContents {
  // The pack itself bears no signature. It counts only because its size and hash are those in the
  // signed manifest, so both are compared before anything in it is parsed.
  const hasSize = bytes.length <= PACK_MAX_BYTES && bytes.length === item.bytes
  if (!hasSize || packHash(bytes) !== item.sha256) throw packError('大小或哈希不符')

  const pack = parseRecord(bytes)
  const { schema, sourceRevision, createdAt, functions: slots } = pack
  const identity = findIdentity(pack)
  // The pack states its own identity as well, and a difference from the item in platform, contract
  // or sequence refuses it.
  const isItem =
    identity?.platformKey === item.platformKey &&
    identity.contract === item.contract &&
    identity.sequence === item.sequence
  const hasOrigin =
    typeof sourceRevision === 'string' && REVISION.test(sourceRevision) && isTimeText(createdAt)
  if (schema !== 1 || !isItem || !hasOrigin || !isRecord(slots)) throw packError('内容或契约无效')

  const functions = parseFunctions(identity.platformKey, slots)
  // Gives undefined for a contract from before plans; the result then has no `workflow` member at
  // all, rather than an undefined one.
  const workflow = validatePublishingWorkflow(item.platformKey, pack.workflow, item.contract)
  const runtime = validatePublishingRuntime(pack.runtime)
  return Object.freeze({ functions, runtime, ...(workflow && { workflow }) })
}

/**
 * Returns the functions only, yet a bad plan or runtime policy makes it throw too.
 */
export function validatePack(bytes: Buffer, item: PackItem): PublishingPackContents['functions'] {
  return readPackContents(bytes, item).functions
}

/**
 * Answers undefined rather than throwing, so that each caller refuses in its own words. Sequences
 * of packs start at 1; 0 is the default of builtinPageScripts.
 */
function findIdentity({ platformKey, contract, sequence }: Record<string, unknown>) {
  const isValid = isPlatformKey(platformKey) && isWhole(contract, 1) && isWhole(sequence, 1)
  return isValid ? { platformKey, contract, sequence } : undefined
}

/** An item either names a pack's file or withdraws the earlier ones. */
function parseDelivery({ useBuiltin, sha256, bytes }: Record<string, unknown>) {
  // A withdrawal may carry neither hash nor size, so no item can be both kinds at once. Any other
  // value of `useBuiltin` is refused below.
  if (useBuiltin === true) {
    if (sha256 !== undefined || bytes !== undefined) throw packError('撤回条目无效')
    return { useBuiltin } as const
  }
  if (useBuiltin !== undefined || !isPackHash(sha256) || !isWhole(bytes, 1, PACK_MAX_BYTES)) {
    throw packError('清单哈希或大小无效')
  }
  return { sha256, bytes }
}

function parseFunctions(
  platformKey: PlatformKey,
  slots: Record<string, unknown>,
): PublishingPackContents['functions'] {
  const parsed = Object.entries(slots).map(([slot, value]) => {
    // Handled apart because functionSlotsOf does not list it: its value is a record of functions,
    // not one function.
    if (slot === 'isolated') return [slot, parseIsolated(platformKey, value)] as const
    if (!functionSlotsOf(platformKey).includes(slot)) throw packError('函数槽位无效')
    return [slot, parseFunction(value)] as const
  })
  return Object.freeze(Object.fromEntries(parsed))
}

function parseIsolated(platformKey: PlatformKey, commands: unknown): Record<string, PackFunction> {
  if (!isRecord(commands)) throw packError('隔离命令无效')
  const parsed = Object.entries(commands).map(([name, source]) => {
    // The list is empty for every platform but Xiaohongshu, so elsewhere any name at all is
    // refused.
    if (!isolatedCommandsOf(platformKey).includes(name)) throw packError('隔离命令不在白名单')
    return [name, parseFunction(source)] as const
  })
  return Object.freeze(Object.fromEntries(parsed))
}

function parseFunction(source: unknown): PackFunction {
  return Object.freeze({ source: pageFunctionSource({ source }) })
}

function parseRecord(bytes: Buffer): Record<string, unknown> {
  // Malformed JSON throws the parser's own SyntaxError, without the prefix of packError.
  const value: unknown = JSON.parse(bytes.toString())
  return membersOf(value)
}

/** Never shown to anybody: a refused pack leaves the earlier scripts in force. */
function packError(words: string): Error {
  return new Error(`发布脚本包${words}`)
}
