import type { ClaimedArticle } from '../../publishing/adapter-contract.ts'
import {
  createElement,
  findElements,
  innerHtml,
  parseHtml,
  replaceElements,
} from '../../publishing/content/inert-html.ts'
import { breakInnerBlocks } from '../../publishing/content/inner-lines.ts'
import type { PreparedContent } from '../../publishing/content/prepared-content.ts'
import { preparePublishingContent } from '../../publishing/content/publishing-content.ts'
import { publishFail } from '../../publishing/publishing-error.ts'
import { PUBLISHING_PLATFORMS } from '../../publishing/publishing-platforms.ts'

const MAX_TEXT_LENGTH = 20_000

export function prepareNeteaseContent(article: ClaimedArticle): PreparedContent {
  const content = preparePublishingContent(article, PUBLISHING_PLATFORMS.netease)
  const titleLength = neteaseTitleLength(content.title)
  // Most accounts may use only 64; which kind this one is, its editor tells.
  if (titleLength < 5 || titleLength > 80) {
    publishFail('NE_TITLE_INVALID', '网易号标题须为5～80字；具体账号上限将在编辑页核对')
  }
  if (content.plain.length > MAX_TEXT_LENGTH) {
    publishFail('NE_CONTENT_LENGTH', '网易号自动填写当前支持最多20000字符，请调整来源文章')
  }
  return content
}

/**
 * The editor makes one block of whatever holds others, and runs their texts together. Images are found by
 * their own paragraphs, so this comes last.
 */
export function neteaseMarkup(html: string): string {
  const body = parseHtml(html)
  while (findElements(body, 'article', 'figure', 'figcaption').length > 0) {
    replaceElements(body, ({ tag, children }) => {
      if (tag === 'figcaption') return [createElement('p', ...children)]
      return tag === 'figure' || tag === 'article' ? children : undefined
    })
  }
  breakInnerBlocks(body)
  return innerHtml(body)
}

/** As the platform counts: a Latin-1 character is half a character. */
export function neteaseTitleLength(title: string): number {
  const text = title.trim()
  const narrow = text.replaceAll(/[\u0100-\u{10FFFF}]/gu, '').length
  return Math.ceil(text.length - narrow / 2)
}
