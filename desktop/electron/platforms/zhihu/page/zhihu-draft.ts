import { EDITABLE, fillRichEditor, isBlank } from '../../../page/editing.ts'
import { only } from '../../../page/elements.ts'
import { allVisible } from '../../../page/visibility.ts'
import { isEnabled } from '../../kit/page/controls.ts'
import { documentMarks, wordsOf } from '../../kit/page/page-basics.ts'
import { editedDraft } from '../zhihu-addresses.ts'
import type { ZhihuCommands } from '../zhihu-commands.ts'
import { DIALOG, fieldCandidates, findEditor } from './zhihu-fields.ts'

/** A dialog that may concern the account, the article or a publication is never closed. */
const SERIOUS_DIALOG =
  /验证|安全|扫码|二维码|实名|手机|短信|密码|登录|发布确认|确认发布|草稿|保存|删除|撤回|下线|封面|图片|上传|违规|风险/u

export function inspectEditor(): ZhihuCommands['inspect']['answer'] {
  const { titles, bodies } = fieldCandidates()
  dismissAssistantOverlay([only(titles), only(bodies)].filter((field) => field !== undefined))
  const editor = findEditor()
  return {
    ready: editor !== undefined,
    draftId: editedDraft(location.href),
    empty: editor !== undefined && isBlank(editor.title) && isBlank(editor.body),
    ambiguous: titles.length > 1 || bodies.length > 1,
  }
}

export function fillDraft(article: { title: string; html: string }): { filled: boolean } {
  return fillRichEditor(findEditor(), article)
}

/** The writing assistant opens over the editor's controls. Each of its close buttons is tried once. */
function dismissAssistantOverlay(fields: readonly Element[]): void {
  const marks = documentMarks<{ __vyrZhihuClosedAssistants: WeakSet<Element> }>()
  const closed = (marks.__vyrZhihuClosedAssistants ??= new WeakSet())
  for (const button of allVisible(document, 'button[aria-label="关闭创作助手"]', {
    outside: EDITABLE,
  })) {
    const dialog = button.closest(DIALOG)
    const serious =
      dialog &&
      (fields.some((field) => dialog.contains(field)) || SERIOUS_DIALOG.test(wordsOf(dialog)))
    if (serious || !isEnabled(button) || closed.has(button)) continue
    closed.add(button)
    button.click()
  }
}
