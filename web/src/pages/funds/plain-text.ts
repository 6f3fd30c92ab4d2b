import { decodeEntities } from '../../ui/rich-text/article-html.ts'

/** The words of an article, to be shown as text. */
export function htmlToPlainText(html: string): string {
  const withoutCode = html.replace(/<(script|style)\b[^>]*>[\s\S]*?<\/\1\s*>/giu, '')
  return decodeEntities(withoutCode.replace(/<[^>]*>/gu, ' '))
}
