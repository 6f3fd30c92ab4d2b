/** How a saved gallery differs from the posted one, in digests and lengths: it goes into the log. */
import { isSha256 } from '#bridge/identifiers.ts'
import { isWhole } from '#bridge/shapes.ts'
import { sha256 } from '../../../../core/digest.ts'
import { sameList } from '../../../kit/lists.ts'
import { MAX_CARDS, MAX_FILE_ID_LENGTH } from '../../shared/note-identity.ts'
import { frozen, plainList, plainRecord } from '../../shared/plain-data.ts'

/**
 * Only the list of lengths is cut here; segmentCount keeps the full number.
 */
const MAX_LISTED_SEGMENTS = 16
const MAX_SEGMENTS = 1024
/**
 * The first segment of an id is logged by name only if it is listed here. Others appear as
 * 'other', so no unknown part of an id is written out.
 */
const KNOWN_NAMESPACES = ['notes_pre_post', 'spectrum']

interface IdDescription {
  sha256: string
  length: number
  segmentCount: number
  segmentLengths: number[]
  segmentLengthsTruncated: boolean
  namespace: string | null
}

export interface XiaohongshuImageIdentityDiagnostics {
  expectedCount: number
  actualCount: number
  sameSetDifferentOrder: boolean
  rows: {
    expected: IdDescription
    actual: IdDescription
    commonPrefixLength: number
    longestCommonSuffixLength: number
    /**
     * Where the saved id first occurs among the posted ones, counted from 0, or null if it isn't
     * there.
     */
    matchingExpectedIndex: number | null
  }[]
}

/** For two lists of the same length. */
export function imageIdentityDiagnostics(
  postedIds: readonly string[],
  savedIds: readonly string[],
): XiaohongshuImageIdentityDiagnostics {
  // Posted 'a/b1' and saved 'a/c1' share a prefix of 2 and a suffix of 1.
  const rows = savedIds.map((saved, index) => {
    const posted = postedIds[index] ?? ''
    // split('') gives UTF-16 units, the same measure as length, which keeps both overlaps within
    // the shorter id as isSoundRow demands.
    const units = [posted.split(''), saved.split('')] as const
    return {
      expected: describe(posted),
      actual: describe(saved),
      commonPrefixLength: commonStart(...units),
      longestCommonSuffixLength: commonStart(units[0].toReversed(), units[1].toReversed()),
      matchingExpectedIndex: postedIds.includes(saved) ? postedIds.indexOf(saved) : null,
    }
  })
  // One direction is enough when the lists are equally long and the saved ids distinct. Posted [a,
  // b] and saved [b, a] give true for a changed order, with matching indexes 1 and 0.
  const isSameSet = savedIds.every((id) => postedIds.includes(id))
  return {
    expectedCount: postedIds.length,
    actualCount: savedIds.length,
    sameSetDifferentOrder: isSameSet && !sameList(savedIds, postedIds),
    rows,
  }
}

/** An immutable copy, if it holds nothing but what may be logged. */
export function sanitizeXiaohongshuCreatorImageIdentityDiagnostics(
  value: unknown,
): XiaohongshuImageIdentityDiagnostics | undefined {
  // A value of the wrong shape, or none at all, becomes {}. Its undefined counts then fail the
  // checks and the answer is undefined.
  const { expectedCount, actualCount, sameSetDifferentOrder, rows } =
    plainRecord(value, ['expectedCount', 'actualCount', 'sameSetDifferentOrder', 'rows']) ?? {}
  const listed = plainList(rows, MAX_CARDS)
  const isSound =
    isWhole(expectedCount, 1, MAX_CARDS) &&
    actualCount === expectedCount &&
    typeof sameSetDifferentOrder === 'boolean' &&
    listed?.length === expectedCount &&
    listed.every((row) => isSoundRow(row, expectedCount))
  // The clone is what gets frozen, so the caller's object stays as it was.
  return isSound ? frozen(structuredClone(value as XiaohongshuImageIdentityDiagnostics)) : undefined
}

/**
 * 'notes_pre_post/abc' has length 18, two segments of 14 and 3, and its first segment as
 * namespace. An id without a slash has one segment and a namespace of null.
 */
function describe(id: string): IdDescription {
  const segments = id.split('/')
  const namespace = KNOWN_NAMESPACES.find((known) => known === segments[0]) ?? 'other'
  return {
    sha256: sha256(id),
    length: id.length,
    segmentCount: segments.length,
    segmentLengths: segments.slice(0, MAX_LISTED_SEGMENTS).map(({ length }) => length),
    segmentLengthsTruncated: segments.length > MAX_LISTED_SEGMENTS,
    namespace: segments.length === 1 ? null : namespace,
  }
}

function commonStart(one: string[], other: string[]): number {
  // If one list is the start of the other, the shorter length results: 'ab' against 'abc' gives 2
  // in either order.
  const first = one.findIndex((unit, index) => unit !== other[index])
  return first < 0 ? one.length : first
}

function isSoundRow(value: unknown, count: number): boolean {
  const row = plainRecord(value, [
    'expected',
    'actual',
    'commonPrefixLength',
    'longestCommonSuffixLength',
    'matchingExpectedIndex',
  ])
  if (!row || !isDescription(row.expected) || !isDescription(row.actual)) return false
  // Neither overlap can be longer than the shorter id, so a larger number marks the row as
  // unsound.
  const shorter = Math.min(row.expected.length, row.actual.length)
  return (
    isWhole(row.commonPrefixLength, 0, shorter) &&
    isWhole(row.longestCommonSuffixLength, 0, shorter) &&
    (row.matchingExpectedIndex === null || isWhole(row.matchingExpectedIndex, 0, count - 1))
  )
}

function isDescription(value: unknown): value is IdDescription {
  const id = plainRecord(value, [
    'sha256',
    'length',
    'segmentCount',
    'segmentLengths',
    'segmentLengthsTruncated',
    'namespace',
  ])
  if (!id || !isWhole(id.segmentCount, 1, MAX_SEGMENTS)) return false
  const lengths = plainList(id.segmentLengths, MAX_LISTED_SEGMENTS)
  // The fields must agree with each other: 20 segments need exactly 16 listed lengths and a true
  // truncation flag. A length of 0 is refused, so one id with an empty segment, such as 'a//b',
  // discards the whole diagnostics.
  return (
    isSha256(id.sha256) &&
    lengths?.length === Math.min(MAX_LISTED_SEGMENTS, id.segmentCount) &&
    [id.length, ...lengths].every((length) => isWhole(length, 1, MAX_FILE_ID_LENGTH)) &&
    id.segmentLengthsTruncated === id.segmentCount > MAX_LISTED_SEGMENTS &&
    [null, 'other', ...KNOWN_NAMESPACES].some((known) => known === id.namespace)
  )
}
