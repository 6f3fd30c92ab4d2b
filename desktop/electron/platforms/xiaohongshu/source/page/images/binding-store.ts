/** Whether the draft still is what the binding store says. Every check answers a reason, or nothing. */
import { fieldText } from '../../../../../page/editing.ts'
import { all } from '../../../../../page/elements.ts'
import { areDistinct } from '../../../../kit/lists.ts'
import { CONTENT_IMAGES, isLoaded, sourceOf } from '../../../../kit/page/images.ts'
import { assetKey } from '../../../shared/asset-key.ts'
import { IMAGE_BLOCK } from '../../../shared/page/editor-selectors.ts'
import type { BindingEntry, BindingStore } from '../../../shared/page/source-slots.ts'
import { textBefore } from '../../../shared/page/text-before.ts'
import {
  REPRESENTATION_PENDING,
  type ModelRow,
  type PageModel,
  type ReadRow,
  type SourceSpec,
} from '../../source-commands.ts'
import { findEditor } from '../editor-fields.ts'

/** Answers the store's first failure, which may be an earlier one. */
export function failStore(store: BindingStore, reason: string): string {
  store.failed ||= reason
  return store.failed
}

export function markerListOf({ images }: SourceSpec): string {
  return JSON.stringify(images.map(({ marker }) => marker))
}

export function isStoreOf(store: BindingStore, spec: SourceSpec): boolean {
  return (
    store.titleValue === spec.title &&
    store.sourceText === spec.text &&
    store.markerList === markerListOf(spec)
  )
}

/** As much as the page shows without the editor's model. */
export function verifyShown(store: BindingStore): string {
  const { body, title, entries } = store
  const editor = findEditor()
  if (editor?.body !== body || editor.title !== title || fieldText(title) !== store.titleValue) {
    return failStore(store, 'editor-changed')
  }
  const images = all(body, CONTENT_IMAGES)
  const areInPlace = entries.every((entry, index) => {
    const { img, block, prefix, source, key, representation } = entry
    const mayTurnHosted = representation === 'local-decoded'
    return (
      images[index] === img &&
      img.closest(IMAGE_BLOCK) === block &&
      textBefore(body, img) === prefix &&
      !img.srcset &&
      (img.src === source || (mayTurnHosted && assetKey(img.src) === key))
    )
  })
  return areInPlace ? store.failed : failStore(store, 'existing-images-changed')
}

export function verifyStore(store: BindingStore, model: PageModel | null | undefined): string {
  const { entries } = store
  if (verifyShown(store)) return store.failed
  const isSameEditor =
    model?.bound &&
    model.rootId === store.rootId &&
    model.viewId === store.viewId &&
    model.textMatchesDom
  if (!isSameEditor) return failStore(store, 'editor-changed')
  if (store.body.textContent !== store.expectedText) return failStore(store, 'body-changed')
  const modelKeys = model.images.flatMap((row) => (row.ready && row.key ? [row.key] : []))
  if (!areDistinct(modelKeys) || !areDistinct(boundKeys(store))) {
    return failStore(store, 'source-asset-key-duplicate')
  }

  const findings = entries.map((entry, index) => compareEntry(entry, model.images[index]))
  if (findings.includes('changed')) return failStore(store, 'existing-images-changed')
  for (const [index, entry] of entries.entries()) {
    if (findings[index] !== 'hosted' || entry.representation !== 'local-decoded') continue
    entry.representation = 'hosted-decoded'
    entry.source = sourceOf(entry.img)
  }
  return findings.includes('pending') ? REPRESENTATION_PENDING : ''
}

export function boundKeys({ entries }: BindingStore): string[] {
  return entries.map(({ key }) => key)
}

export function readRow(row: ModelRow | undefined): ReadRow | undefined {
  return row?.ready && 'kind' in row ? row : undefined
}

/** Page and model both show the local preview, or both the platform's copy of this key. */
export function showsRow({ img, blob }: Pick<BindingEntry, 'img' | 'blob'>, row: ReadRow): boolean {
  const current = sourceOf(img)
  if (row.kind === 'local') return row.source === blob && current === blob
  return row.kind === 'hosted' && row.source === row.key && assetKey(current) === row.key
}

export function isDecoded(image: HTMLImageElement, row: ReadRow): boolean {
  return row.decoded && isLoaded(image) && image.naturalHeight > 0
}

function compareEntry(
  entry: BindingEntry,
  modelRow: ModelRow | undefined,
): 'changed' | 'pending' | 'local' | 'hosted' {
  const { img, blob, key, position } = entry
  const row = readRow(modelRow)
  if (!row?.complete || !row.prefixMatches || row.key !== key || row.position !== position) {
    return 'changed'
  }
  // The model is read a moment before the page, and the platform may swap the preview in between.
  const hasJustTurnedHosted =
    row.kind === 'local' &&
    row.source === blob &&
    entry.representation === 'local-decoded' &&
    sourceOf(img) === img.src &&
    assetKey(img.src) === key
  if (hasJustTurnedHosted) return 'pending'
  if (!showsRow(entry, row)) return 'changed'
  if (!row.direct || !isDecoded(img, row) || sourceOf(img) !== img.src) return 'pending'
  return row.kind === 'hosted' ? 'hosted' : 'local'
}
