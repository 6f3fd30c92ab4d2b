/** What the editor's upload dialog shows, and what became of the one file that was handed to it. */
import { ancestorsOf, innermost, only } from '../../../page/elements.ts'
import { canonicalText } from '../../../page/page-text.ts'
import { allVisible, isVisible } from '../../../page/visibility.ts'
import { BUTTONS, isEnabled } from '../../kit/page/controls.ts'
import { wordsOf } from '../../kit/page/page-basics.ts'
import type { LibraryStatus } from '../zhihu-commands.ts'
import { DIALOG, fieldCandidates } from './zhihu-fields.ts'

export interface TrackedUpload {
  root: HTMLElement
  input: HTMLInputElement
  uploadId: string
  retries: number
  /** A retry was clicked, and the failure on show may still be the old one. */
  awaitingProgress: boolean
  /** File selections in the library, counted up to 2. */
  changes: number
  /** Somebody else has put a file there. */
  dropped: boolean
  insertRequested: boolean
}

export const tracking = globalThis as { __vyrZhihuImageLibraryUpload?: TrackedUpload }

export type LibrarySearch =
  | { root: HTMLElement; label: HTMLElement; reason?: undefined }
  | { root?: undefined; reason?: 'ambiguous-local-upload' }

export interface LibraryState {
  library: LibrarySearch
  status: LibraryStatus
  /** Only when it belongs to this library. */
  upload?: TrackedUpload
  /** The library holds the tracked file and no other. */
  sameFile: boolean
  uploaded?: number
  failed?: number
  insertButtons: HTMLElement[]
  retryControls: HTMLElement[]
}

export function imageLibrary(): LibrarySearch {
  const [label, another] = labelled(document, `${BUTTONS},label,span,div,p`, '本地图片上传')
  if (another) return { reason: 'ambiguous-local-upload' }
  if (!label) return {}
  const root =
    label.closest<HTMLElement>(DIALOG) ??
    ancestorsOf(label, Infinity).find((ancestor) => {
      const text = wordsOf(ancestor)
      return text.includes('上传图片') && text.includes('手机扫码上传')
    })
  const body = only(fieldCandidates().bodies) ?? null
  return root && isVisible(root) && !root.contains(body) ? { root, label } : {}
}

export function imageLibraryState(): LibraryState {
  const library = imageLibrary()
  const { root } = library
  if (!root) {
    const status = library.reason ? 'ambiguous' : 'missing'
    return { library, status, sameFile: false, insertButtons: [], retryControls: [] }
  }
  const tracked = tracking.__vyrZhihuImageLibraryUpload
  const upload = tracked?.root === root ? tracked : undefined
  const text = canonicalText(root.innerText)
  const uploaded = numbersIn(text, /已上传(\d+)张/gu)
  const failed = numbersIn(text, /(\d+)张上传失败/gu)
  // The retry is a group of spans at times, not a button.
  const retries = labelled(root, `${BUTTONS},span,div,a`, '批量重新上传').map(
    (element) => element.closest<HTMLElement>(`${BUTTONS},a`) ?? element,
  )
  return {
    library,
    status:
      uploaded.length > 1 || failed.length > 1 ? 'ambiguous' : statusOf(text, uploaded[0], upload),
    upload,
    sameFile: upload?.changes === 1 && !upload.dropped,
    uploaded: only(uploaded),
    failed: only(failed),
    insertButtons: allVisible(root, BUTTONS).filter((button) => wordsOf(button) === '插入图片'),
    retryControls: [...new Set(retries)].filter((control) => root.contains(control)),
  }
}

export function onlyEnabled(controls: readonly HTMLElement[]): HTMLElement | undefined {
  const control = only(controls)
  return control && isEnabled(control) ? control : undefined
}

function statusOf(
  text: string,
  uploaded: number | undefined,
  upload?: TrackedUpload,
): LibraryStatus {
  if (text.includes('格式不支持')) return 'unsupported-format'
  if (/上传中|正在上传|处理中/u.test(text)) return 'uploading'
  if (/上传失败|图片失败|上传出错/u.test(text)) return 'upload-failed'
  if (uploaded === 1) return 'uploaded'
  return upload?.changes === 1 ? 'pending' : 'unknown'
}

function labelled(scope: ParentNode, selector: string, label: string): HTMLElement[] {
  return innermost(allVisible(scope, selector).filter((element) => wordsOf(element) === label))
}

function numbersIn(text: string, pattern: RegExp): number[] {
  return [...text.matchAll(pattern)].map((match) => Number(match[1]))
}
