/** What real pages are full of, and what means nothing to anybody who reads or publishes there. */
export const CLUTTER = [
  /** Dialogs, tips and error lines that wait for their turn, hidden or transparent, also inside what is read. */
  'hidden-words',
  /** Icons with titles or from a font, styles and scripts inside buttons and dialogs. */
  'icons',
  /** A phone that shows the article while it is written. */
  'preview',
  /** Boxes and lists that nobody has touched, a framework's list, and an assistant's text field. */
  'fields',
  /** Links to works of other people. */
  'links',
  /** An alert about an older work, a link to it, a tip and, a while later, news. None answers a publish click. */
  'notices',
  /** Older posts whose titles speak of what a platform asks of its authors. */
  'older-posts',
] as const

export type Clutter = (typeof CLUTTER)[number]

const SCRIPT = '/static/kit/page/clutter.ts.js'

/** Adds clutter to a page, as far as its kind is one that a script of the page can bring. */
export async function withClutter(reply: Response, kinds: ReadonlySet<Clutter>): Promise<Response> {
  const isPage = reply.headers.get('content-type')?.startsWith('text/html')
  if (kinds.size === 0 || !isPage || reply.status !== 200) return reply
  const headers = new Headers(reply.headers)
  headers.delete('content-length')
  const script = `<script defer src="${SCRIPT}" data-clutter="${[...kinds].join(' ')}"></script>`
  return new Response((await reply.text()) + script, { status: reply.status, headers })
}
