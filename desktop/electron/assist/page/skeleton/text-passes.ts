import { all, outermost } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { shownText } from '../marked-nodes.ts'
import type { Candidates } from './candidates.ts'
import { isTitle, TIME_STAMP } from './node-description.ts'
import { isVisibleIn, measures, viewportSize } from './view.ts'

const ANSWERS = `[data-message-role="assistant"], [data-message-author-role="assistant"],
  [data-role="assistant"], [data-conv-speaker="ai"], .ds-assistant-message-main-content,
  .conversation-flow-answer-container, .chat-search-answer-generate, .cs-answer-container,
  .agent-chat__list__item--ai, .agent-chat__bubble--ai, [data-testid="message_text_content"],
  [class*="assistant" i], [class*="answer" i], [class*="markdown" i], article`
/** The page's frame, the user's own turns and the engine's reasoning. */
const NO_ANSWERS = `nav, aside, header, footer, textarea, [contenteditable="true"],
  [data-message-author-role="user"], [data-message-role="user"], [data-role="user"],
  [data-conv-speaker="human"], [class*="user-message" i], [class*="message-user" i],
  [data-testid="message_thinking"], .ds-think-content, [class*="thinking" i], [class*="reasoning" i]`
const ANSWER_BLOCKS = `[class*="markdown" i], [class*="answer" i], [class*="assistant" i],
  [data-role*="assistant" i], article`
const NEWEST_ANSWERS = 8

const TEXTS = `h1, h2, h3, h4, span, div, p, time, li, label, [class*="answer" i],
  [class*="markdown" i], [class*="message" i]`
const STATUS_WORDS = new Set(
  `登录 注册 登录/注册 立即登录 去登录 扫码登录 账号登录 密码登录 验证码登录 已发布 已发表 发布成功
  审核中 待审核 待发布 已提交审核 审核未通过 未通过 不通过 发布失败 草稿 已删除 已撤回 已下线 阅读
  播放 点赞 我知道了 知道了 关闭 跳过 暂不设置 暂不开启 不再提示 直接完成 确认保存 继续保存 下一步
  完成 保存 立即体验 确认 确定 取消 自主声明 内容由AI生成 AI创作声明 上传图片 插入图片 添加图片
  选择封面 设置封面 上传封面 高清发布 立即发布 确认发布 确认发表`.split(/\s+/u),
)
const WALL_WORDS =
  /扫码登录|账号登录|请先登录|密码登录|验证码登录|安全验证|拖动滑块|完成验证|实名认证|账号入驻|今日发文次数|已达上限|封禁|冻结|违规/u

interface TextPass {
  /** In the form for comparing; empty when none is expected. */
  title: string
  includeAnswerContainers: boolean
  /** So many candidates end the pass. */
  enough: number
}

/** The newest turns first, so that no sidebar crowds them out. */
export function addAnswerContainers(root: Document, candidates: Candidates): void {
  const answers = all(root, ANSWERS).filter(
    (answer) =>
      isVisibleIn(answer, 2600) && !answer.closest(NO_ANSWERS) && shownText(answer).length >= 12,
  )
  for (const group of [outermost(answers), answers]) {
    for (const answer of group.slice(-NEWEST_ANSWERS).toReversed()) candidates.add(answer, 'urgent')
  }
}

/** The article's title, states, times and walls, and small things that can be clicked. */
export function addTexts(root: Document, candidates: Candidates, pass: TextPass): void {
  for (const element of all(root, TEXTS)) {
    if (candidates.size >= pass.enough) return
    if (!isVisibleIn(element)) continue
    const text = shownText(element)
    const isTelling = bearsTitle(element, text, pass.title) || isStatus(element, text)
    const isControl = isCompactControl(element, text) && !candidates.has(element.parentElement)
    if ((isTelling || isControl) && !hasSameChild(element, text)) {
      candidates.add(element, isTelling ? 'urgent' : 'ordinary')
    } else if (
      pass.includeAnswerContainers &&
      element.matches(ANSWER_BLOCKS) &&
      text.length >= 20
    ) {
      candidates.add(element, 'ordinary')
    }
  }
}

function hasSameChild(element: Element, text: string): boolean {
  const own = canonicalText(text)
  return [...element.children].some((child) => canonicalText(child.textContent) === own)
}

function bearsTitle(element: Element, text: string, title: string): boolean {
  if (!title) return false
  const own = canonicalText(text)
  if (!own.startsWith(title) || own.length > title.length + 32) return false
  return !all(element, '*').some((inner) => isTitle(inner.textContent, title))
}

function isStatus(element: Element, text: string): boolean {
  if (element.childElementCount > 2 || !text || text.length > 120) return false
  if (!measures(element, [0, Math.min(760, 0.82 * viewportSize().width)], [0, 160])) return false
  return STATUS_WORDS.has(canonicalText(text)) || TIME_STAMP.test(text) || WALL_WORDS.test(text)
}

function isCompactControl(element: Element, text: string): boolean {
  if (element.childElementCount > 3 || !measures(element, [18, 320], [16, 80])) return false
  if (getComputedStyle(element).cursor !== 'pointer') return false
  if (text) return text.length <= 16
  return measures(element, [0, 96], [0, 64]) && element.querySelector('svg, img, i') !== null
}
