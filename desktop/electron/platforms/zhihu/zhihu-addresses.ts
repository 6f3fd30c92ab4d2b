import { ZHIHU } from '../../core/settings/platforms.ts'

const ARTICLE_PATH = /^\/p\/(\d+)\/?$/u
/** The first autosave moves the editor here from /write. */
const DRAFT_PATH = /^\/p\/(\d+)\/edit\/?$/u

/** A draft keeps its number when it is published. */
export function zhihuArticleUrl(draftId: string): string {
  return `https://${ZHIHU.columnHost}/p/${draftId}`
}

/** The number of the draft in the editor at this address; empty before it has one. */
export function editedDraft(address: string): string {
  return DRAFT_PATH.exec(new URL(address).pathname)?.[1] ?? ''
}

/** The number of the public article at this address, if it is one. */
export function zhihuArticleId(address: string): string | undefined {
  if (!URL.canParse(address)) return undefined
  const { origin, pathname } = new URL(address)
  return origin === `https://${ZHIHU.columnHost}` ? ARTICLE_PATH.exec(pathname)?.[1] : undefined
}

/** An address as a receipt names it, with nothing behind its number. */
export function isZhihuReceiptUrl(address: string): boolean {
  const id = zhihuArticleId(address)
  return id !== undefined && id.length <= 20 && address === zhihuArticleUrl(id)
}

/** The one text for every address of a public article. */
export function zhihuUrl(address: string): string | null {
  const id = zhihuArticleId(address)
  if (id === undefined) return null
  const { username, password } = new URL(address)
  return username || password ? null : zhihuArticleUrl(id)
}
