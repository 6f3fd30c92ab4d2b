/** The longest body of an article, in UTF-16 units of its HTML. */
export const ARTICLE_BODY_MAX = 200_000

/** Bodies are HTML, or plain text where a person or a generator wrote none. */
export function articleTextToHtml(text: string): string {
  if (text.trim() === '') return ''
  const tag = text.search(/<[a-z]/iu)
  if (tag >= 0 && text.includes('>', tag)) return text
  const escaped = text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
  return `<p>${escaped.replaceAll('\n', '<br>')}</p>`
}

/** The body alone, where a generator wrapped it in an article element and began with its title. */
export function stripArticleFrame(html: string, title: string): string {
  const whole = html.trim()
  const body = /^<article(?:\s[^>]*)?>(.*)<\/article\s*>$/isu.exec(whole)?.[1]?.trim() ?? whole
  const [heading = '', content = ''] = /^<h1(?:\s[^>]*)?>(.*?)<\/h1\s*>/isu.exec(body) ?? []
  const headline = articlePlainText(content)
  if (headline === '' || headline !== articlePlainText(title)) return body
  return body.slice(heading.length).trim()
}

const ENTITIES: Readonly<Record<string, string>> = {
  '&amp;': '&',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&#39;': "'",
  '&nbsp;': ' ',
}

/** One pass decodes, so "&amp;lt;" stays "&lt;". */
export function decodeEntities(text: string): string {
  return text.replace(/&(?:amp|lt|gt|quot|#39|nbsp);/gu, (entity) => ENTITIES[entity] ?? entity)
}

function articlePlainText(html: string): string {
  // Brackets that nothing closes are one match: looking on from each of them could take minutes.
  const text = html.replace(/<[^>]*(>?)/gu, (tag, end) => (end ? ' ' : tag))
  return decodeEntities(text).replace(/\s+/gu, ' ').trim()
}
