/** The model is read in the page's own world, so the page could say anything. Only known fields cross. */
import { isRecord, isWhole } from '#bridge/shapes.ts'
import { isAssetKey, isLocalSource } from '../shared/asset-key.ts'
import { ownValue } from '../shared/plain-data.ts'
import type { ModelRow, PageModel, ReadRow } from './source-commands.ts'

export const MAX_MODEL_IMAGES = 32

export const UNBOUND_MODEL: PageModel = { bound: false, images: [] }

const FITS_KIND: Record<ReadRow['kind'], (source: string) => boolean> = {
  local: isLocalSource,
  hosted: (source) => isAssetKey(source),
  other: (source) => source === '',
}

export function sanitizeXiaohongshuImageModel(raw: unknown): PageModel {
  if (!isRecord(raw) || raw.bound !== true) return UNBOUND_MODEL
  const { rootId, viewId, images: rows } = raw
  if (!Array.isArray(rows) || rows.length > MAX_MODEL_IMAGES) return UNBOUND_MODEL
  const hasIdentities = isWhole(rootId, 1) && isWhole(viewId, 1)
  const parse = hasIdentities ? parseRow : parsePlainRow
  const images = Array.from(rows, (row: unknown, index): ModelRow => {
    const isRead = isRecord(row) && row.index === index && row.ready === true
    return (isRead ? parse(row, index) : undefined) ?? { index, ready: false }
  })
  return hasIdentities
    ? { bound: true, rootId, viewId, textMatchesDom: raw.textMatchesDom === true, images }
    : { bound: true, images }
}

function parseRow(row: Record<string, unknown>, index: number): ModelRow | undefined {
  const { position, kind, source, key } = row
  if (kind !== 'local' && kind !== 'hosted' && kind !== 'other') return undefined
  if (typeof source !== 'string' || !FITS_KIND[kind](source)) return undefined
  if (!isWhole(position, 0) || (key !== '' && !isAssetKey(key))) return undefined
  const previewExactCanonical = ownValue(row, 'previewExactCanonical')
  const isTold = typeof previewExactCanonical === 'boolean'
  if (!isTold && Object.hasOwn(row, 'previewExactCanonical')) return undefined
  return {
    index,
    ready: true,
    position,
    source,
    kind,
    key,
    ...(isTold && { previewExactCanonical }),
    complete: row.complete === true,
    prefixMatches: row.prefixMatches === true,
    decoded: row.decoded === true,
    direct: row.direct === true,
  }
}

function parsePlainRow(
  { source, key }: Record<string, unknown>,
  index: number,
): ModelRow | undefined {
  return isLocalSource(source) && isAssetKey(key) ? { index, ready: true, source, key } : undefined
}
