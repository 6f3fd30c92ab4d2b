/** What a signed monitor pack may hold, and how it is known to be the vendor's. */
import { isRevision } from '#bridge/identifiers.ts'
import { isRecord, isWhole } from '#bridge/shapes.ts'
import {
  isPackHash,
  isTimeText,
  PACK_MAX_BYTES,
  packHash,
  pageFunctionSource,
} from '../../packs/page-pack-codec.ts'
import type { PackItem, PackManifest } from '../../packs/page-pack.ts'
import { openSignedManifest } from '../../packs/signed-manifest.ts'
import { engineId } from '../catalogue/engine-catalogue.ts'
import { validateMonitorRuntime } from './monitor-runtime.ts'
import {
  isCurrentContract,
  MONITOR_FUNCTION_NAMES,
  type MonitorPackContents,
} from './monitor-scripts.ts'
import { demand, exactMembers, failPack } from './pack-rules.ts'

/** Keeps what was signed for the platforms from ever being taken for an engine. */
export const MONITOR_PACK_KIND = 'monitor-engines'

const MAX_ITEMS = 100
/**
 * A pack repeats these three from its manifest item, which ties its contents to one engine,
 * contract and sequence.
 */
const IDENTITY = ['platformKey', 'contract', 'sequence'] as const

interface MonitorManifest extends PackManifest {
  keyId: string
}

export function verifyMonitorManifest(envelope: unknown, keys: Readonly<Record<string, string>>) {
  const refuse = (): never => failPack()
  return openSignedManifest(envelope, keys, { parse: validateMonitorManifest, refuse })
}

/** The contents of the pack that an item of a verified manifest names. Nobody can change them. */
export function readMonitorPack(bytes: Buffer, item: PackItem): MonitorPackContents {
  // Size and hash are compared with the item before anything is parsed, so bytes other than those
  // announced never reach the JSON parser. An item with useBuiltin carries neither and is refused
  // here.
  demand(isWhole(bytes.length, 1, PACK_MAX_BYTES) && bytes.length === item.bytes)
  demand(packHash(bytes) === item.sha256)
  const pack = parseDocument(bytes, [
    ...IDENTITY,
    'sourceRevision',
    'createdAt',
    'functions',
    'runtime',
  ])
  // The manifest takes any contract from 1 up, so it may list items for other contracts; only
  // reading such a pack fails, here.
  demand(
    IDENTITY.every((name) => pack[name] === item[name]) &&
      isCurrentContract(item.platformKey, item.contract),
  )
  demand(isRevision(pack.sourceRevision) && isTimeText(pack.createdAt))
  // All five functions must be present, although the type of the contents allows gaps. Those gaps
  // are for the built-in scripts, whose functions object is empty.
  const functions = Object.entries(exactMembers(pack.functions, MONITOR_FUNCTION_NAMES)).map(
    ([name, source]) => [name, Object.freeze({ source: pageFunctionSource({ source }) })] as const,
  )
  return Object.freeze({
    functions: Object.freeze(Object.fromEntries(functions)),
    runtime: validateMonitorRuntime(item.platformKey, pack.runtime),
  })
}

/** One bad item refuses the whole manifest. */
function validateMonitorManifest(bytes: Buffer): MonitorManifest {
  const { keyId, issuedAt, packs } = parseDocument(bytes, ['keyId', 'issuedAt', 'packs'])
  demand(typeof keyId === 'string' && /^[\w-]{1,80}$/u.test(keyId) && isTimeText(issuedAt))
  demand(Array.isArray(packs) && packs.length <= MAX_ITEMS)
  const items = packs.map(parseItem)
  // An engine may be listed under several contracts, but once under each: qwen:1 with qwen:2
  // passes, while qwen:1 twice makes a set of 1 for 2 items and is refused.
  demand(new Set(items.map((item) => `${item.platformKey}:${item.contract}`)).size === items.length)
  return { keyId, packs: items }
}

function parseItem(item: unknown): PackItem {
  demand(isRecord(item))
  const { platformKey, contract, sequence, useBuiltin, sha256, bytes } = item
  demand(engineId(platformKey) && isWhole(contract, 1) && isWhole(sequence, 1))
  // An item either sends the engine back to the built-in scripts or names a download, never both.
  // With useBuiltin true, a sha256 is one member too many; with useBuiltin false, useBuiltin
  // itself is.
  exactMembers(item, [...IDENTITY, ...(useBuiltin === true ? ['useBuiltin'] : ['sha256', 'bytes'])])
  if (useBuiltin === true) return { platformKey, contract, sequence, useBuiltin }
  demand(isPackHash(sha256) && isWhole(bytes, 1, PACK_MAX_BYTES))
  return { platformKey, contract, sequence, sha256, bytes }
}

function parseDocument<Key extends string>(
  bytes: Buffer,
  keys: readonly Key[],
): Record<Key, unknown> {
  // Used for the manifest and for each pack, so both need the same schema and kind besides their
  // own members. Text that isn't JSON throws the parser's own error instead of the pack error.
  const members = exactMembers(JSON.parse(bytes.toString()), ['schema', 'kind', ...keys])
  demand(members.schema === 1 && members.kind === MONITOR_PACK_KIND)
  return members
}
