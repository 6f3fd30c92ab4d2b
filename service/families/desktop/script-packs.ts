import { Hono } from 'hono'
import { sha256Hex, toBase64, utf8 } from '../../support/bytes.ts'
import { found, type ServiceEnv } from '../../http.ts'
import type { Store } from '../../store.ts'

export type PackEndpoint = 'publishing-packs' | 'monitor-packs'

/** A list of script packs, signed as a whole. */
export interface PackEnvelope {
  manifest: string
  signature: string
}

/** New scripts for a platform or an engine, or with `useBuiltin` the end of earlier ones. */
export type Pack = { platformKey: string; contract: number; sequence: number } & (
  | { useBuiltin: true }
  | { content: Record<string, unknown> }
)

export const PACK_KEY_IDS: Record<PackEndpoint, string> = {
  'publishing-packs': 'publishing-20261013',
  'monitor-packs': 'monitor-20261018',
}

const MONITOR_KIND = { kind: 'monitor-engines' }
/** Tells clients that this service has scripts for engines at all. */
const MONITOR_CHANNEL = { channel: 'monitor-engines', protocol: 1 }

/** Publishes script packs in place of the earlier list. */
export async function publishPacks(
  store: Store,
  endpoint: PackEndpoint,
  packs: Pack[],
): Promise<void> {
  const kind = endpoint === 'monitor-packs' ? MONITOR_KIND : {}
  const items = packs.map(async (pack) => {
    if (!('content' in pack)) return pack
    const { content, ...item } = pack
    const bytes = utf8(JSON.stringify({ schema: 1, ...kind, ...item, ...content }))
    const sha256 = await sha256Hex(bytes)
    store.packs.set(sha256, bytes)
    return { ...item, sha256, bytes: bytes.length }
  })
  const keyId = PACK_KEY_IDS[endpoint]
  const issuedAt = store.now().toISOString()
  const manifest = JSON.stringify({
    schema: 1,
    ...kind,
    keyId,
    issuedAt,
    packs: await Promise.all(items),
  })
  const signature = await store.signer.sign(keyId, manifest)
  store.packManifests.set(endpoint, { manifest: toBase64(utf8(manifest)), signature })
}

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()
  for (const endpoint of ['publishing-packs', 'monitor-packs'] as const) {
    const packs = new Hono<ServiceEnv>()
    packs.get('/manifest', (c) => {
      const envelope = store.packManifests.get(endpoint) ?? { manifest: null, signature: null }
      return c.json(endpoint === 'monitor-packs' ? { ...envelope, ...MONITOR_CHANNEL } : envelope)
    })
    packs.get('/packs/:sha256', (c) =>
      c.body(found(store.packs.get(c.req.param('sha256'))), 200, {
        'content-type': 'application/octet-stream',
      }),
    )
    // Clients read below /v2 with their token. A packaged build that checks itself has none.
    app.route(`/desktop/${endpoint}/v2`, packs)
    app.route(`/desktop/${endpoint}`, packs)
  }
  return app
}
