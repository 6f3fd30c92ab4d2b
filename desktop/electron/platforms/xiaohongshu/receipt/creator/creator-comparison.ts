/** Whether one answer of the creator centre shows the submitted note. Only all three together prove it. */
import { isWellFormedText } from '#bridge/shapes.ts'
import { areDistinct, sameList } from '../../../kit/lists.ts'
import { declarationMatches } from '../../shared/declaration-bind.ts'
import {
  isCaption,
  isFileId,
  MAX_CARDS,
  MAX_TITLE_LENGTH,
  readExpectation,
  type XiaohongshuCreatorExpectation,
} from '../../shared/note-identity.ts'
import { isPlainObject, ownValue, plainList } from '../../shared/plain-data.ts'
import { must, reasonOf } from '../../shared/refused.ts'
import { isBoundedText } from '../../shared/strict-json.ts'
import {
  imageIdentityDiagnostics,
  type XiaohongshuImageIdentityDiagnostics,
} from './image-identity.ts'

/**
 * The bound given to plainList in comparePosted. When plainList returns nothing usable, the answer
 * is refused as creator-posted-list-invalid.
 */
const MAX_LISTED_NOTES = 500

/**
 * A comparison of the posted list or the declaration reports an imageCount of 0, because neither
 * looks at images. Only a posted match carries platformStatus, and only a gallery that differs in
 * order or identity carries diagnostics.
 */
export interface XiaohongshuCreatorComparison {
  matches: boolean
  reason: string
  imageCount: number
  platformStatus?: 'published'
  imageIdentityDiagnostics?: XiaohongshuImageIdentityDiagnostics
}

type Data = Record<string, unknown>
type Compare = (data: Data, expected: XiaohongshuCreatorExpectation) => XiaohongshuCreatorComparison

/**
 * A Map finds nothing under inherited names such as 'constructor', so an unlisted kind is refused
 * instead of reaching an unrelated function.
 */
const COMPARISONS = new Map<string, Compare>([
  ['posted', comparePosted],
  ['detail', compareDetail],
  ['business-bind', compareDeclaration],
])

/**
 * Refusals thrown by must and errors thrown by JSON.parse both end in the catch here and come back
 * as a non-match, so callers branch on matches and need no error handling of their own.
 */
export function compareXiaohongshuCreatorResponse(
  kind: string,
  rawBody: unknown,
  expectation: unknown,
): XiaohongshuCreatorComparison {
  try {
    const compare = COMPARISONS.get(kind)
    must(compare, 'creator-response-kind-invalid')
    // The expectation is read before the body is parsed, so an invalid expectation is the reported
    // reason even when the body is broken too.
    const expected = readExpectation(expectation)
    must(expected, 'creator-expected-invalid')
    return compare(dataIn(rawBody), expected)
  } catch (error) {
    return noMatch(reasonOf(error, 'creator-response-json-invalid'))
  }
}

export function noMatch(reason: string, imageCount = 0): XiaohongshuCreatorComparison {
  return { matches: false, reason, imageCount }
}

function dataIn(rawBody: unknown): Data {
  must(isBoundedText(rawBody), 'creator-response-body-invalid')
  const envelope: unknown = JSON.parse(rawBody)
  // An envelope that is no plain object becomes {} and is refused by the next check instead of
  // failing here. The default covers only an absent result: { success: true, code: 0, data: {} }
  // passes, while a result of null or 1 is refused.
  const { success, code, result = 0, data } = isPlainObject(envelope) ? envelope : ({} as Data)
  must(success === true && code === 0 && result === 0, 'creator-response-envelope-unconfirmed')
  must(isPlainObject(data), 'creator-response-shape-invalid')
  return data
}

function comparePosted(
  data: Data,
  { noteId }: XiaohongshuCreatorExpectation,
): XiaohongshuCreatorComparison {
  const notes = plainList(data.notes, MAX_LISTED_NOTES)
  must(notes, 'creator-posted-list-invalid')
  // Taking up to two hits separates the three cases: none is missing, one is usable, two are
  // ambiguous. Entries that are no plain objects go first, since destructuring a null entry would
  // throw.
  const [note, another] = notes.filter(isPlainObject).filter(({ id }) => id === noteId)
  must(note, 'creator-posted-note-missing')
  must(!another, 'creator-posted-note-ambiguous')
  must(note.tab_status === 1, 'creator-posted-status-unconfirmed')
  must(note.permission_code === 0, 'creator-posted-not-public')
  must(note.schedule_post_time === 0, 'creator-posted-scheduled')
  // An absent high_self counts as unrestricted, but null, 1 and true are refused. The three fields
  // checked before it have no such default, so a note that lacks one of them doesn't match.
  const { high_self: restriction = false } = note
  must(restriction === false || restriction === 0, 'creator-posted-restricted')
  return {
    matches: true,
    reason: 'creator-posted-matched',
    imageCount: 0,
    platformStatus: 'published',
  }
}

/**
 * A failure before the images are counted is thrown and reports a count of 0. Later ones are
 * returned with the count: three images under a wrong caption give creator-caption-mismatch with
 * imageCount 3.
 */
function compareDetail(
  data: Data,
  expected: XiaohongshuCreatorExpectation,
): XiaohongshuCreatorComparison {
  must(data.id === expected.noteId, 'creator-note-id-mismatch')
  const images = plainList(data.images_list, MAX_CARDS)
  must(images, 'creator-detail-images-invalid')
  const imageCount = images.length
  const difference = findTextDifference(data, expected)
  if (difference) return noMatch(difference, imageCount)

  const { postedIds } = expected
  const savedIds = images.map((image) => ownValue(image, 'fileid'))
  // This comes before the diagnostics below, which pair the two lists position by position and
  // need equal lengths.
  if (imageCount !== postedIds.length) return noMatch('creator-image-count-mismatch', imageCount)
  if (!savedIds.every(isFileId)) return noMatch('creator-image-identity-invalid', imageCount)
  if (!areDistinct(savedIds)) return noMatch('creator-image-identity-duplicate', imageCount)
  if (sameList(savedIds, postedIds))
    return { matches: true, reason: 'creator-detail-matched', imageCount }
  // Reached when the ids differ in any way. Posted [a, b] and saved [b, a] fail here as well,
  // because the saved ids still contain posted ones, and go on to the diagnostics.
  if (originalLongformSubmission(data, savedIds, postedIds)) {
    return { matches: true, reason: 'creator-detail-submission-lineage-matched', imageCount }
  }
  return {
    ...noMatch('creator-image-order-or-identity-mismatch', imageCount),
    imageIdentityDiagnostics: imageIdentityDiagnostics(postedIds, savedIds),
  }
}

function findTextDifference(
  { title, desc }: Data,
  expected: XiaohongshuCreatorExpectation,
): string | undefined {
  // The shape check comes first because normalized calls string methods on both values.
  if (!isWellFormedText(title, MAX_TITLE_LENGTH) || !isCaption(desc))
    return 'creator-detail-fields-invalid'
  if (normalized(title) !== normalized(expected.title)) return 'creator-title-mismatch'
  return normalized(desc) === normalized(expected.caption) ? undefined : 'creator-caption-mismatch'
}

/**
 * The platform may store the whole gallery under new ids, and keep those of the submission beside it.
 * A gallery that still has some of the old ones was reordered or edited.
 */
function originalLongformSubmission(
  data: Data,
  savedIds: readonly string[],
  postedIds: readonly string[],
): boolean {
  const lineage = ownValue(ownValue(data.metadata, 'longTextToImage'), 'imageFileIds')
  // The flag must be the string 'true'; a boolean true doesn't count. With posted [a, b] and the
  // same lineage, saved [x, y] passes, while saved [a, y] fails because a is still there.
  return (
    ownValue(data.label_map, 'long_text_to_image') === 'true' &&
    Array.isArray(lineage) &&
    sameList(lineage, postedIds) &&
    !savedIds.some((id) => postedIds.includes(id))
  )
}

function compareDeclaration(
  data: Data,
  { declareAI }: XiaohongshuCreatorExpectation,
): XiaohongshuCreatorComparison {
  must(declarationMatches(data.userDeclarationBind, declareAI), 'creator-declaration-mismatch')
  return { matches: true, reason: 'creator-business-bind-matched', imageCount: 0 }
}

/**
 * NFC makes a composed é equal to e followed by a combining accent, and CRLF equals LF. A lone
 * carriage return and surrounding spaces still make a difference.
 */
function normalized(text: string): string {
  return text.normalize('NFC').replaceAll('\r\n', '\n')
}
