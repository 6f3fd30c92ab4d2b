/** The source editor's title and body. Every command finds them anew. */
import {
  EDITABLE,
  editorOf,
  isTextField,
  type Editor,
  type FieldCandidates,
} from '../../../../page/editing.ts'
import { attributeText } from '../../../../page/page-text.ts'
import { allVisible } from '../../../../page/visibility.ts'
import { sameList } from '../../../kit/lists.ts'
import { shownImages, sourceOf, type ShownImage } from '../../../kit/page/images.ts'
import { assetKey } from '../../shared/asset-key.ts'
import type { SourceSpec } from '../source-commands.ts'

export const DIALOGS = '[role="dialog"],.el-dialog,.ant-modal,.d-modal'

const NAMES_TITLE = /标题|title/iu
const NAMES_OTHER_FIELD = /标题|title|搜索|链接|网址|话题|密码/iu
const MIN_BODY = { width: 200, height: 20 }

export function findCandidates(): FieldCandidates {
  const titles = allVisible(document, `input,textarea,${EDITABLE}`).filter(
    (field) =>
      NAMES_TITLE.test(hintOf(field)) &&
      !(isTextField(field) && (field.disabled || field.readOnly)),
  )
  const bodies = allVisible(document, EDITABLE).filter((field) => {
    const { width, height } = field.getBoundingClientRect()
    return (
      width >= MIN_BODY.width &&
      height >= MIN_BODY.height &&
      !NAMES_OTHER_FIELD.test(hintOf(field)) &&
      !field.parentElement?.closest(EDITABLE)
    )
  })
  return { titles, bodies }
}

export function findEditor(): Editor | undefined {
  return editorOf(findCandidates())
}

export function imageKey(image: HTMLImageElement): string {
  return assetKey(sourceOf(image))
}

export function imageRows(scope: ParentNode): ShownImage[] {
  return shownImages(scope, imageKey)
}

/** A key for each of the spec's images. Undefined while one of them has none. */
export function expectedImageKeys({
  images,
  imageKeys = [],
}: Pick<SourceSpec, 'images'> & { imageKeys?: readonly unknown[] }): string[] | undefined {
  const keys = imageKeys.map((key) => assetKey(key))
  return keys.length === images.length && keys.every(Boolean) ? keys : undefined
}

/** Exactly these images, in this order and loaded. */
export function showsImages(scope: ParentNode, keys: readonly string[] | undefined): boolean {
  const rows = imageRows(scope)
  const shownKeys = rows.map(({ key }) => key)
  return rows.every(({ loaded }) => loaded) && sameList(shownKeys, keys)
}

function hintOf(field: Element): string {
  return attributeText(field, ['placeholder', 'data-placeholder', 'aria-label'])
}
