/*
 * Builds the same list, create, update and delete requests for two key addresses, each closing
 * over its own, so the functions can be taken out of their object and renamed in one flat table.
 */
import { call, type CallOptions, path, write } from '../call.ts'

/** Keys with which other systems read the account's articles or monitoring tasks. */
function keysAt(address: '/generation/api-keys' | '/monitor/api-keys') {
  return {
    list: (options?: CallOptions) => call('GET', address, options),
    // An empty `expiresAt` becomes undefined, which JSON leaves out, so `''` and no date send the
    // same body.
    create: (name: string, { expiresAt, ...options }: CallOptions & { expiresAt?: string } = {}) =>
      write('POST', address, { ...options, body: { name, expiresAt: expiresAt || undefined } }),
    // Only the id goes through `path`, which would encode the slashes of the address.
    update: (keyId: string, status: string, options?: CallOptions) =>
      write('PUT', address + path`/${keyId}`, { ...options, body: { status } }),
    delete: (keyId: string, options?: CallOptions) =>
      write('DELETE', address + path`/${keyId}`, options),
  }
}

const articleKeys = keysAt('/generation/api-keys')
const monitorKeys = keysAt('/monitor/api-keys')

export const apiKeys = {
  articleApiKeys: articleKeys.list,
  createArticleApiKey: articleKeys.create,
  updateArticleApiKey: articleKeys.update,
  deleteArticleApiKey: articleKeys.delete,

  monitorApiKeys: monitorKeys.list,
  createMonitorApiKey: monitorKeys.create,
  updateMonitorApiKey: monitorKeys.update,
  deleteMonitorApiKey: monitorKeys.delete,
}
