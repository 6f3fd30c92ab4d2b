/** What real chat pages are full of. None of it is a turn, a composer or a dialog that asks anything. */
import { pageData } from '../../kit/page/page-kit.ts'
import type { ChatClutter, ChatData } from '../chat-contract.ts'

const { clutter } = pageData() as ChatData

const ICON = cluttered(
  'icons',
  `<svg width="14" height="14" viewBox="0 0 14 14"><title>图标</title>
    <circle cx="7" cy="7" r="5" fill="none" stroke="currentColor"/></svg>
  <style>.tip::after { content: '请先登录' }</style><script>var tips = ['安全验证', '网络异常']</script>`,
)
export const HIDDEN_LINES = cluttered(
  'hidden-words',
  `<span hidden>请先登录</span><span style="display: none">网络异常，请稍后重试</span>
  <span style="display: none">安全验证：拖动滑块完成拼图</span>`,
)

/** For the inside of questions and answers. */
export const AMID_TEXT = ICON + HIDDEN_LINES

export const WAITING_DIALOGS = cluttered(
  'hidden-words',
  `<div role="dialog" class="verify-dialog" style="display: none">安全验证：拖动滑块完成拼图</div>
  <div role="dialog" hidden><h2>请先登录</h2><button>登录</button></div>
  <div role="alert" style="display: none">网络异常，请稍后重试</div>`,
)

export const SEARCH_FIELD = cluttered('fields', '<input type="search" placeholder="搜索历史对话">')

/** The text area only measures how high the composer must be. */
export const MORE_FIELDS = cluttered(
  'fields',
  `<div id="assistant" contenteditable="plaintext-only" data-placeholder="让助手润色"></div>
  <textarea class="measure" aria-hidden="true" tabindex="-1" readonly></textarea>`,
)

export const SUGGESTIONS = cluttered(
  'suggestions',
  `<div class="suggest-question chip">滤芯多久换一次？</div>
  <div class="suggest-question chip">租房适合装哪种净水器？</div>`,
)

export function searchWords(keywords: string[]): string {
  const words = keywords.map((word) => `<div class="search-query">${word}</div>`)
  return cluttered('search-words', words.join(''))
}

/** Fills what can be pressed, and the lines that count sources. Source cards stay as they are. */
export function clutterControls(root: Element): void {
  const controls = 'button, [role="button"], a:not(.card), [data-opens], .step'
  for (const control of [root, ...root.querySelectorAll('*')]) {
    if (!control.matches(controls)) continue
    control.insertAdjacentHTML('afterbegin', ICON)
    control.insertAdjacentHTML('beforeend', HIDDEN_LINES)
  }
}

/** On one line, since questions show every line break. */
function cluttered(kind: ChatClutter, markup: string): string {
  return clutter.includes(kind) ? markup.replaceAll(/\n\s*/gu, '') : ''
}
