/** The `image` command. It never clicks an upload control itself: it names it for the window. */
import { only } from '../../../../page/elements.ts'
import { allVisible } from '../../../../page/visibility.ts'
import { imageInputs, tagUploadInput } from '../../page/images.ts'
import { SHOWN, wordsOf } from '../../page/page-basics.ts'
import type { ImageAnswer, ImageRequest } from '../staged-commands.ts'
import { findEditor } from './staged-draft.ts'
import { namedEntries, nativeTarget } from './upload-controls.ts'
import { beginBodyImage, beginCover, refusal } from './upload-insertion.ts'
import { findUpload, markChooserRoot, type PickerRules, type Upload } from './upload-record.ts'

const LOCAL_UPLOAD =
  /^(?:正文\/本地上传|本地上传|本地图片|本地图片上传|上传图片|点击上传|上传封面|选择图片)$/u
const CONFIRMATION =
  /^(?:(?:确定|确认)(?:[(（]\d+[)）])?|插入|插入图片|确认插入|完成|使用|选用|保存封面|确定裁剪)$/u
const FAILED = /上传失败|上传异常|图片处理失败|不支持格式|不支持的格式|重新上传/u
const BUSY = /上传中|正在上传|处理中/u
const BUSY_SIGNS = '[role=progressbar],[class*=uploading],[class*=loading]'

export async function answerImageCommand(
  rules: PickerRules,
  request: ImageRequest,
): Promise<ImageAnswer> {
  const editor = findEditor(rules.draft)
  if (!editor) {
    const { titles, bodies } = rules.draft.fields()
    return refusal('editor', { titleCount: titles.length, bodyCount: bodies.length })
  }
  const purpose = request.purpose === 'cover' ? 'cover' : 'body'
  const latest = findUpload(rules)
  const upload = latest?.purpose === purpose ? latest : undefined
  if (request.uploaded) {
    if (upload) upload.injected = true
    return { accepted: upload !== undefined }
  }
  if (request.openPicker) return upload ? offerInput(rules, upload, request) : { clicked: false }
  if (request.confirm) {
    if (upload) return confirmPicker(rules, upload)
    return unconfirmed(latest ? 'upload-purpose' : 'upload-missing')
  }

  rules.beforeInsertion?.()
  if (rules.pickers().length > 0) return refusal('existing-dialog')
  return purpose === 'cover'
    ? beginCover(rules, editor, request)
    : beginBodyImage(rules, editor, request.marker)
}

export function unconfirmed(reason: string): ImageAnswer {
  return { confirmed: false, reason }
}

/** Tags the one input for the host, or else names the one entry that may bring it up. */
function offerInput(rules: PickerRules, { scope }: Upload, request: ImageRequest): ImageAnswer {
  const ambiguous = { reason: 'ambiguous-local-upload' }
  const [root = scope, anotherPicker] = rules.pickers()
  if (anotherPicker) return ambiguous
  if (!root.isConnected) return { clicked: false }
  const [input, anotherInput] = imageInputs(root)
  if (anotherInput) return ambiguous
  if (input && tagUploadInput(input, request.uploadId)) return { inputReady: true }
  const [entry, anotherEntry] = namedEntries(root, LOCAL_UPLOAD)
  if (anotherEntry) return ambiguous
  if (!entry || request.openEntry === false) return { clicked: false }
  return { clicked: false, ...markChooserRoot(rules, root, 'picker'), ...nativeTarget(entry) }
}

/** Asked until the picker has gone. */
function confirmPicker(rules: PickerRules, upload: Upload): ImageAnswer {
  if (!upload.injected && !upload.confirmChoice) return unconfirmed('upload-not-injected')
  const [picker, another] = rules.pickers()
  if (!picker) return { confirmed: true }
  if (another) return unconfirmed('ambiguous-dialog')
  if (FAILED.test(wordsOf(picker))) return { confirmed: false, failed: true }
  if (BUSY.test(wordsOf(picker)) || allVisible(picker, BUSY_SIGNS, SHOWN).length > 0) {
    return unconfirmed('upload-processing')
  }
  if (upload.confirmChoice) return upload.confirmChoice(picker)
  return rules.refusePreview(picker, upload) ?? offerConfirmation(picker, upload)
}

function offerConfirmation(picker: HTMLElement, { confirmedButtons }: Upload): ImageAnswer {
  const buttons = namedEntries(picker, CONFIRMATION)
  const button = only(buttons)
  if (!button) return unconfirmed(`confirm-button-count-${buttons.length}`)
  if (confirmedButtons.has(button)) return unconfirmed('confirmation-already-sent')
  const target = nativeTarget(button)
  if (!target) return unconfirmed('confirm-obscured')
  confirmedButtons.add(button)
  return { confirmed: false, ...target }
}
