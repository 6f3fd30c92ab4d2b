/** The `image` command: from the editor's image tool to the file input that the host fills. */
import { all, innermost, only } from '../../../page/elements.ts'
import { BUTTONS } from '../../kit/page/controls.ts'
import { imageInputs, tagUploadInput } from '../../kit/page/images.ts'
import type { ImageAnswer, ImageRequest } from '../toutiao-commands.ts'
import { findLabelledControls, isShown, isUsable, labelOf, safeClick } from './toutiao-controls.ts'
import { findEditor } from './toutiao-fields.ts'
import { isSlotEmptied } from './toutiao-markers.ts'
import { confirmPicker, openPickers } from './toutiao-picker.ts'
import { findUpload, records, type UploadRecord } from './toutiao-records.ts'

const TOOL_LABELS = new Set(['图片', '插入图片', '添加图片'])
const UNLABELLED_TOOL = '.syl-editor-toolbar .syl-toolbar-tool.image button.syl-toolbar-button'
const TOOLBARS = '[role="toolbar"],[class*="toolbar"],[class*="Toolbar"]'
const TABS = '[role="tab"],[role="tablist"],.byte-tabs-header-nav'
const ENTRY_LABELS = [
  '本地上传',
  '本地图片上传',
  '上传图片',
  '点击上传',
  '从本地上传',
  '正文/本地上传',
  '选择图片',
]

export function advanceUpload(request: ImageRequest): ImageAnswer {
  if (!findEditor()) return { inserted: false }
  const isCover = request.purpose === 'cover'
  const upload = findUpload(isCover ? 'cover' : 'body')
  if (request.openPicker) return upload ? offerInput(upload, request) : { clicked: false }
  if (request.uploaded) {
    if (upload) upload.injected = true
    return { accepted: upload !== undefined }
  }
  if (request.confirm) return confirmPicker(upload)
  // The cover's picker has been opened by the `cover` command.
  return isCover ? { inserted: upload !== undefined } : openImageTool(request)
}

function openImageTool(slot: ImageRequest): ImageAnswer {
  const tool = only(findImageTools())
  if (!tool || openPickers().length > 0) return { inserted: false, reason: 'image-button' }
  // The image will land wherever the caret is now.
  if (!isSlotEmptied(slot)) return { inserted: false, reason: 'marker-not-prepared' }
  const scope = tool.closest(TOOLBARS) ?? tool.parentElement ?? undefined
  records.__vyrToutiaoUpload = { purpose: 'body', scope }
  return { inserted: safeClick(tool), native: true }
}

function findImageTools(): HTMLElement[] {
  const tools = new Set([
    ...all(document, `${BUTTONS},[data-tooltip]`).filter((tool) => TOOL_LABELS.has(labelOf(tool))),
    ...all(document, UNLABELLED_TOOL).filter((tool) => !tool.closest('.disable,.disabled')),
  ])
  return innermost([...tools].filter(isUsable))
}

function offerInput(upload: UploadRecord, { uploadId, openEntry }: ImageRequest): ImageAnswer {
  const ambiguous = { reason: 'ambiguous-local-upload' }
  const [root = upload.scope, another] = openPickers()
  if (another) return ambiguous
  if (!root || !isShown(root)) return { clicked: false }

  const entries = findLabelledControls(root, ENTRY_LABELS).filter((entry) => !entry.closest(TABS))
  const controls = new Set(entries.map((entry) => entry.closest(`${BUTTONS},label`) ?? entry))
  // The dialog has a second, hidden input for dropped files; ours is the one in the upload button.
  const [holder = root, secondHolder] = [...controls].filter(
    (control) => imageInputs(control).length > 0,
  )
  const [input, secondInput] = imageInputs(holder)
  if (secondHolder || secondInput) return ambiguous
  if (input && tagUploadInput(input, uploadId)) return { inputReady: true }

  const [entry, secondEntry] = entries
  if (secondEntry) return ambiguous
  return { clicked: openEntry !== false && entry !== undefined && safeClick(entry) }
}
