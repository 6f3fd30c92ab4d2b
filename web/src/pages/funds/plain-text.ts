const ENTITIES: Readonly<Record<string, string>> = {
  '&amp;': '&',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&#39;': "'",
  '&nbsp;': ' ',
}

/** The words of an article, to be shown as text. One pass decodes, so "&amp;lt;" stays "&lt;". */
export function htmlToPlainText(html: string): string {
  return html
    .replace(/<(script|style)\b[^>]*>[\s\S]*?<\/\1\s*>/giu, '')
    .replace(/<[^>]*>/gu, ' ')
    .replace(/&#?\w+;/gu, (entity) => ENTITIES[entity] ?? entity)
}
