import { parseWebAddress } from '../domain/web-address.ts'
import { pageAddress } from '../session/page-address.ts'

/** Where an outside system posts articles to, shown on the settings pages. Empty in the desktop. */
export function articleSyncUrl(): string {
  return articleSyncUrlFor('/api', pageAddress())
}

export function articleSyncUrlFor(base: string, page: string): string {
  const api = parseWebAddress(page) && parseWebAddress(base || '/api', page)
  if (!api || api.username || api.password || api.search || api.hash) return ''
  return `${api.origin}${api.pathname.replace(/\/$/u, '')}/client-sync/articles`
}
