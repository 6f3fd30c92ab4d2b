/*
 * Asks for the article's creation source with radio buttons, then writes the answer into the
 * editor's label and hands it to the caller.
 */
import { element } from '../../kit/page/page-kit.ts'
import { part } from '../../kit/page/widgets.ts'
import { CANCEL, mainButton, onConfirmed, showDialog } from './dialogs.ts'

/**
 * More than a label: the editor compares the chosen source with this text to work out
 * `declaredAI`.
 */
export const MADE_BY_AI = '内容由AI生成'

const SOURCES = [MADE_BY_AI, '素材来源官方媒体/网络新闻', '个人观点，仅供参考', '无需声明']

/** Asks where the content comes from, and shows the answer in the editor. */
export function askForSource(set: (source: string) => void): void {
  const options = SOURCES.map(
    (source) =>
      `<label class="option"><input type="radio" name="source" value="${source}"> <span>${source}</span></label>`,
  )
  const dialog = showDialog({
    title: '创作来源',
    body: options.join(''),
    footer: mainButton('确认') + CANCEL,
  })
  const confirm = part<HTMLButtonElement>(dialog, '.primary')
  // No option is preselected, so the button waits for the first change. Otherwise `input:checked`
  // could find nothing on confirming.
  confirm.disabled = true
  dialog.addEventListener('change', () => (confirm.disabled = false))
  onConfirmed(dialog, () => {
    const { value } = part<HTMLInputElement>(dialog, 'input:checked')
    element('.js_claim_source_desc').textContent = value
    set(value)
  })
}
