/*
 * Fetches the newest release of a channel from the service and turns the untrusted answer into an
 * `UpdateFeed`. `loadUpdateFeed` does the request under a time and size limit, then
 * `readUpdateFeed` checks the shape and matches the release against the channel. The signature is
 * carried along unchecked; `verifyDesktopRelease` has to judge it before the release is used.
 */
import { randomUUID } from 'node:crypto'
import { isText, isWhole } from '#bridge/shapes.ts'
import { membersOf } from '../../core/foreign-data.ts'
import type { HttpFetch } from '../../core/http.ts'
import { discardBody, readJson } from '../../core/response-body.ts'
import { deadline } from '../../core/timers.ts'
import type { ReleaseChannel } from './release-channels.ts'
import { findRelease, type OfferedRelease } from './release-signature.ts'

const REQUEST_MS = 20_000
const FEED_LIMIT_BYTES = 32 * 1024

/** What the service says about updates. Anyone could have written it: the release proves itself. */
export interface UpdateFeed {
  enabled: boolean
  release: OfferedRelease | null
  title: string
  notes: string
  configVersion: number
}

export interface UpdateFeedOptions {
  apiBase: string
  channel: ReleaseChannel
  fetch: HttpFetch
  signal: AbortSignal
}

export async function loadUpdateFeed(options: UpdateFeedOptions): Promise<UpdateFeed> {
  const { apiBase, channel, fetch, signal } = options
  // An empty `feedQuery`, as Windows has, is filtered out so that the query doesn't start with
  // `&`. The random `check` makes each address new, so no cache can answer with an older feed.
  const query = [channel.feedQuery, `check=${randomUUID()}`].filter(Boolean).join('&')
  try {
    const response = await fetch(`${apiBase}/api/desktop/updates/latest?${query}`, {
      headers: { 'Cache-Control': 'no-cache', Pragma: 'no-cache' },
      signal: deadline(REQUEST_MS, signal),
    })
    if (!response.ok) {
      await discardBody(response)
      throw new Error(`the service answered ${response.status}`)
    }
    return readUpdateFeed(await readJson(response, FEED_LIMIT_BYTES), channel)
  } catch (error) {
    // Network failures, refusals and malformed answers all surface under this one code, with the
    // original error as `cause`.
    throw new Error('DESKTOP_UPDATE_FAILED', { cause: error })
  }
}

export function readUpdateFeed(raw: unknown, channel: ReleaseChannel): UpdateFeed {
  const { schema, enabled, title, notes, configVersion, release } = membersOf(raw)
  // Three outcomes matter here: a release, null for none, which is fine only while `enabled` is
  // false, and undefined, which rejects the whole feed.
  const offered = findOfferedRelease(release, channel)
  if (
    schema !== 1 ||
    typeof enabled !== 'boolean' ||
    !isText(title, 0, 100) ||
    !isText(notes, 0, 6_000) ||
    !isWhole(configVersion, Number.MIN_SAFE_INTEGER) ||
    offered === undefined ||
    (enabled && !offered)
  ) {
    throw new Error('DESKTOP_UPDATE_FAILED')
  }
  return { enabled, release: offered, title, notes, configVersion }
}

/** Null where nothing is offered, undefined for anything that isn't a release of the channel. */
function findOfferedRelease(
  record: unknown,
  channel: ReleaseChannel,
): OfferedRelease | null | undefined {
  if (record === undefined || record === null) return null
  const release = findRelease(record, channel)
  // `findRelease` returns only the members it knows, so the signature must be taken from the
  // record itself and put back.
  const { signature } = record as { signature?: unknown }
  return release && { ...release, signature }
}
