import { XIAOHONGSHU } from '../../../desktop/electron/core/settings/platforms.ts'

const { apiHost, uploadHosts } = XIAOHONGSHU
const NOTE_API = `https://${apiHost}/web_api/sns/capa/postgw/note`

export const PERMIT_PATH = '/api/media/v1/upload/creator/permit'
/** Asked once for each layout, so that the site's log counts them. */
export const TEMPLATES_PATH = '/api/galaxy/creator/long_text/templates'
export const POSTED_PATH = '/api/galaxy/v2/creator/note/user/posted'

export const ADDRESSES = {
  upload: `https://${uploadHosts[0]}/image`,
  generation: `https://${apiHost}/web_api/sns/v6/creator/long_text/article/images`,
  publication: `https://${apiHost}/web_api/sns/v2/note`,
  detail: `${NOTE_API}/detail`,
  binds: `${NOTE_API}/business_bind`,
  update: `${NOTE_API}/update`,
  heartbeat: `https://${apiHost}/api/heartbeat`,
} as const

/** A piece of a paragraph. Cards show links, but the request for their pictures names none. */
export type InlineNode =
  | { type: 'text'; text: string; marks?: { type: string }[] }
  | { type: 'hardBreak' }

/** What a card holds, as the request for its picture says it. */
export type CardNode =
  | { type: 'paragraph'; content: InlineNode[] }
  | { type: 'image'; attrs: { imgs: [{ src: string; percent: number }] } }

export interface CardArticle {
  config: { cover: { titleText: string } & Record<string, unknown>; themeId: number }
  cards: { type: 'doc'; content: CardNode[] }[]
}

export interface NoteRequest {
  common: {
    title: string
    desc: string
    hash_tag: { name: string }[]
    capa_trace_info: { contextJson: string }
    business_binds: string
  }
  image_info: { images: { file_id: string; width: number; height: number }[] }
}

export const AI_BINDS = JSON.stringify({ userDeclarationBind: { origin: 2 } })

/** The platform's word for "pass a challenge first". */
export const CHALLENGED = -9059

export function textOfInline(nodes: readonly InlineNode[]): string {
  return nodes.map((node) => (node.type === 'text' ? node.text : '\n')).join('')
}
