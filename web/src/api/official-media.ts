import { parseAdminMediaResource } from '../contracts/official-media/catalog.ts'
import { parsePricingReceipt } from '../contracts/official-media/pricing.ts'
import { call, path, write } from './call.ts'

type Query = Readonly<Record<string, string | number | boolean | undefined>>

const BASE = '/official-media'
const ADMIN = `${BASE}/admin`
const SETTINGS = '/settings/official-media-api'

/**
 * The requests of official media placement. Callers check the replies against what they asked; those
 * that change something without a journal are read here, so that an unreadable reply counts as none.
 */
export const OfficialMediaApi = {
  catalog: (category: string, filters: Query, signal: AbortSignal) =>
    read(BASE + path`/media/${category}`, signal, filters),

  articles: (keyword: string, signal: AbortSignal) => read(`${BASE}/articles`, signal, { keyword }),

  quote: (request: object, signal: AbortSignal) =>
    call('POST', `${BASE}/quotes`, { body: request, ...options(signal) }),

  submit: (body: object, requestId: string, signal: AbortSignal) =>
    change('POST', `${BASE}/submit`, body, signal, requestId),

  orders: (query: Query, signal: AbortSignal, admin: boolean) =>
    read(`${admin ? ADMIN : BASE}/orders`, signal, query),

  detail: (orderId: string, signal: AbortSignal) => read(BASE + path`/orders/${orderId}`, signal),

  action: (itemId: string, body: object, requestId: string, signal: AbortSignal) =>
    change('POST', BASE + path`/items/${itemId}/action`, body, signal, requestId),

  supplierCommand: (itemId: string, body: object, requestId: string, signal: AbortSignal) =>
    change('POST', BASE + path`/items/${itemId}/supplier-command`, body, signal, requestId),

  resources: (query: Query, signal: AbortSignal) => read(`${ADMIN}/resources`, signal, query),

  importCatalog: <T>(body: object, signal: AbortSignal, parse?: (reply: unknown) => T) =>
    write('POST', `${ADMIN}/catalog-import`, { body, ...options(signal) }, parse),

  syncCatalog: <T>(body: object, signal: AbortSignal, parse?: (reply: unknown) => T) =>
    write('POST', `${ADMIN}/catalog-sync`, { body, ...options(signal) }, parse),

  enableDeliverable: (body: { category: string }, signal: AbortSignal) =>
    write('POST', `${ADMIN}/resources/enable-deliverable`, { body, signal, retainSession: true }),

  saveResource: (id: string | null, body: object, signal: AbortSignal) =>
    id === null
      ? change('POST', `${ADMIN}/resources`, body, signal)
      : change('PATCH', ADMIN + path`/resources/${id}`, body, signal),

  saveMarkup: (id: string, body: object, signal: AbortSignal) =>
    write(
      'POST',
      ADMIN + path`/resources/${id}/markup`,
      { body, ...options(signal) },
      parseAdminMediaResource,
    ),

  previewPrices: (rule: object, signal: AbortSignal) =>
    call('POST', `${ADMIN}/pricing/preview`, { body: rule, ...options(signal) }),

  applyPrices: (body: object, signal: AbortSignal) =>
    write('POST', `${ADMIN}/pricing/apply`, { body, ...options(signal) }, parsePricingReceipt),

  settings: (signal: AbortSignal) => read(SETTINGS, signal),

  saveSettings: (body: object, signal: AbortSignal) => change('PUT', SETTINGS, body, signal),

  providerBalance: (signal: AbortSignal) => read(`${SETTINGS}/balance`, signal),

  history: (query: { page: number; pageSize: number; userId?: string }, signal: AbortSignal) =>
    read('/media-balance/transactions', signal, query),
}

/** A filter that is left at its empty default never reaches the service. */
function read(address: string, signal: AbortSignal, filters: Query = {}): Promise<unknown> {
  const query: Record<string, string | number | undefined> = {}
  for (const [name, value] of Object.entries(filters)) {
    if (value !== '' && value !== false) query[name] = value === true ? 1 : value
  }
  return call('GET', address, { query, signal, checksReply: true })
}

/** A 401 leaves the user signed in: the page must go on showing that the outcome is open. */
const options = (signal: AbortSignal) => ({ signal, retainSession: true, checksReply: true })

function change(
  verb: 'POST' | 'PUT' | 'PATCH',
  address: string,
  body: object,
  signal: AbortSignal,
  idempotencyKey?: string,
): Promise<unknown> {
  return write(verb, address, { body, idempotencyKey, ...options(signal) })
}
