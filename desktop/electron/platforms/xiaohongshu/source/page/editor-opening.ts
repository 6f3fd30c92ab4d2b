import { EDITABLE, isBlank } from '../../../../page/editing.ts'
import { all, only } from '../../../../page/elements.ts'
import { allVisible, isVisible } from '../../../../page/visibility.ts'
import { actionTarget, findPressable, labelled } from '../../../kit/page/controls.ts'
import { documentMarks, wordsOf } from '../../../kit/page/page-basics.ts'
import type { SourceCommands } from '../source-commands.ts'
import { DIALOGS, findCandidates, findEditor } from './editor-fields.ts'

const PHONE_NOTICE = /你还未绑定手机号.*绑定手机号后才可发布笔记/u
const MAX_NOTICE_LENGTH = 180

/** A dialog that speaks of one of these is a person's to answer. */
const NEEDS_PERSON =
  /验证|安全|扫码|二维码|实名|手机|短信|密码|登录|发布确认|确认发布|草稿|保存|删除|撤回|下线|封面|图片|上传|违规|风险/u

const guideSlot = () => documentMarks<{ __vyrXhsClosedAssistantGuides: WeakSet<Element> }>()

export function inspectEditor(): SourceCommands['inspect']['answer'] {
  dismissAssistantGuide()
  const { titles, bodies } = findCandidates()
  const editor = findEditor()
  return {
    ready: editor !== undefined,
    empty: editor !== undefined && isBlank(editor.title) && isBlank(editor.body),
    ambiguous: titles.length > 1 || bodies.length > 1,
    login: false,
    phoneBindingRequired: all(document, 'div,p,span').some(isPhoneNotice),
  }
}

/** The host clicks it: the platform's handler may replace the document. */
export function composerTarget(): SourceCommands['composer-open-target']['answer'] {
  const { titles, bodies } = findCandidates()
  if (titles.length + bodies.length > 0) return { ready: false, reason: 'editor-present' }
  const button = only(labelled(allVisible(document, 'button:enabled'), '新的创作'))
  if (!button) return { ready: false, reason: 'composer-unavailable' }
  return actionTarget(button, 'composer-open', 'composer-open')
}

function dismissAssistantGuide(): void {
  const closed = (guideSlot().__vyrXhsClosedAssistantGuides ??= new WeakSet())
  const { titles, bodies } = findCandidates()
  const fields = [...titles, ...bodies]
  for (const button of findPressable(document, 'button[aria-label="关闭创作助手引导"]', {})) {
    const dialog = button.closest(DIALOGS)
    const isMoreThanGuide =
      fields.some((field) => dialog?.contains(field)) || NEEDS_PERSON.test(wordsOf(dialog))
    if (closed.has(button) || button.closest(EDITABLE) || isMoreThanGuide) continue
    closed.add(button)
    button.click()
  }
}

function isPhoneNotice(element: HTMLElement): boolean {
  const text = wordsOf(element)
  return text.length < MAX_NOTICE_LENGTH && PHONE_NOTICE.test(text) && isVisible(element)
}
