import { bindEditor, findBoundEditor } from '../../../../assist/page/bound-editor.ts'
import { checkEditor, isUnwritten, type EditorSpec } from '../../../../assist/page/editor-check.ts'
import {
  clearEditor,
  fillEditor,
  type DraftContent,
} from '../../../../assist/page/editor-writing.ts'
import { aiAssistVerifyResultClassification } from '../../../../assist/page/result-classification.ts'
import { hostMarks, isLate } from '../../page/host-marks.ts'
import type { PageActionName } from '../page-action-names.ts'
import { chooseDeclaration, clickSaveButton, tagFileInput } from './form-controls.ts'
import { aimAtNode, holdUploadEntry, measureUploadZone } from './named-nodes.ts'
import { holdSubmitControl, noteFixedControl, openSubmitPermit } from './submit-permit.ts'
import { judgeWechatLastStep } from './wechat-last-step.ts'

const ACTIONS: Record<PageActionName, (input: never) => unknown> = {
  aim: aimAtNode,
  bind: ({ titleIdx, bodyIdx }: { titleIdx: number; bodyIdx: number }) => ({
    bound: bindEditor(titleIdx, bodyIdx),
  }),
  inspect() {
    const editor = findBoundEditor()
    return editor && { ready: true, empty: isUnwritten(editor) }
  },
  check(spec: EditorSpec) {
    const editor = findBoundEditor()
    return editor && checkEditor(editor, spec)
  },
  fill(content: DraftContent) {
    const editor = findBoundEditor()
    // What somebody else has written is never overwritten.
    if (!editor || !isUnwritten(editor)) return undefined
    fillEditor(editor, content)
    return { filled: true, ready: true }
  },
  async clear() {
    const editor = findBoundEditor()
    if (editor) await clearEditor(editor)
    return editor && { cleared: isUnwritten(editor) }
  },
  save: clickSaveButton,
  'tag-file-input': tagFileInput,
  'hold-upload-entry': holdUploadEntry,
  'upload-zone': measureUploadZone,
  'choose-declaration': chooseDeclaration,
  'guard-state': () => ({ watching: hostMarks().__vyrPublishingManualMode !== true }),
  'note-fixed-control': noteFixedControl,
  'hold-submit-control': holdSubmitControl,
  'wechat-last-step': judgeWechatLastStep,
  'open-permit': openSubmitPermit,
  classify: aiAssistVerifyResultClassification,
}

/** All that the assistance can do in a platform's page, unless it comes late or a person took over. */
export default function assistedAction(call: {
  name: PageActionName
  input: never
  deadline: number
}): unknown {
  if (isLate(call.deadline) || hostMarks().__vyrPublishingRetained) return undefined
  return ACTIONS[call.name](call.input)
}
