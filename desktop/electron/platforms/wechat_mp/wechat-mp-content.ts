import type { ClaimedArticle } from '../../publishing/adapter-contract.ts'
import { parseHtml, tagSet, textContent } from '../../publishing/content/inert-html.ts'
import type { PreparedContent } from '../../publishing/content/prepared-content.ts'
import { normalizePublishingText } from '../../publishing/content/publishing-text.ts'
import { prepareWithVisibleTitle } from '../kit/adapter-content.ts'

const INVISIBLE_TITLE = '微信公众号标题须包含可见文字，请修改来源文章后重新创建任务'

const PARAGRAPH = '<p>'
const SPACED_PARAGRAPH = '<p style="margin-bottom: 24px;">'
const TOKENS = /<!--.*?-->|<(\/?)([a-z][a-z\d]*)(?:"[^"]*"|'[^']*'|[^'">])*>/gisu
const BLOCKS = tagSet(
  'article div p h1 h2 h3 h4 h5 h6 ul ol li blockquote pre figure figcaption hr',
)
const VOID_TAGS = tagSet('br hr img')
const WITHOUT_PROSE = tagSet('p blockquote ul ol li pre figure figcaption')

interface OpenElement {
  tag: string
  offset: number
  isProse: boolean
}

/** WeChat shows paragraphs without any space between them, unless each brings its own. */
export function prepareWechatMpContent(article: ClaimedArticle): PreparedContent {
  const content = prepareWithVisibleTitle('wechat_mp', article, INVISIBLE_TITLE)
  const markers = new Set(content.images.map(({ marker }) => marker))
  const spaced = new Set<number>()
  for (const { offset, markup } of proseParagraphs(content.html)) {
    const text = normalizePublishingText(textContent(parseHtml(markup)))
    if (text && !markers.has(text)) spaced.add(offset)
  }
  // Edited as text: parsing the whole again would move the markers that stand inside other blocks.
  const html = content.html.replaceAll(PARAGRAPH, (token, offset: number) =>
    spaced.has(offset) ? SPACED_PARAGRAPH : token,
  )
  return { ...content, html }
}

/** The paragraphs that hold no block and lie in no list, quote or figure. */
function* proseParagraphs(html: string): Generator<{ offset: number; markup: string }> {
  const open: OpenElement[] = []
  for (const { 0: token, 1: closes, 2: name, index: offset } of html.matchAll(TOKENS)) {
    const tag = name?.toLowerCase()
    if (!tag) continue
    if (closes) {
      const at = open.findLastIndex((element) => element.tag === tag)
      const [closed] = at < 0 ? [] : open.splice(at)
      if (!closed?.isProse) continue
      yield { offset: closed.offset, markup: html.slice(closed.offset + PARAGRAPH.length, offset) }
      continue
    }
    if (BLOCKS.has(tag)) for (const element of open) element.isProse = false
    if (VOID_TAGS.has(tag)) continue
    const isProse = token === PARAGRAPH && !open.some((element) => WITHOUT_PROSE.has(element.tag))
    open.push({ tag, offset, isProse })
  }
}
