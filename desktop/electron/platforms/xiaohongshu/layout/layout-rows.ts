/*
 * Reduces a page reply to a diagnostic row without the note's content. The shared stepRow picks
 * what this stage's vocabulary names, and layoutRow adds a few fields that must each pass a check
 * of their own. For a read of the layout, cardCounts boils the cards down to two numbers.
 */
import { ownValue, plainList } from '../shared/plain-data.ts'
import { stepRow, words, type RowVocabulary, type StepRow } from '../shared/step-row.ts'
import type { Reply } from '../shared/steps.ts'
import { isXiaohongshuLayoutReaderReason } from '../trace/form-reporter.ts'
import { LAYOUT_REASONS, PENDING_DETAILS } from '../trace/form-vocabulary.ts'
import { XHS_LAYOUT_LIMITS } from './layout-contract.ts'

const VOCABULARY: RowVocabulary = {
  reasons: LAYOUT_REASONS,
  flags: words(`
    clicked templateSelectionRequired templatePanelVisible coverPanelVisible coverNoneSelected
    authorOff durationOff summaryOff matches installed bindingMatches allowPublish complete
    previewExactCanonical
  `),
  counts: words('imageCount expectedCount loadedCount pendingCount failedCount'),
  maxCount: XHS_LAYOUT_LIMITS.images,
}

/** What may be told of one step of the layout. Of the cards only their numbers are. */
export function layoutRow(command: string, reply: Reply): StepRow {
  const { reason, pendingDetail, phase, readerReason } = reply
  // The workflow attaches the reader's reason to every comparison, but it explains something only
  // when there was no layout to compare.
  const wasUnread = command === 'layout-compare' && reason === 'layout-unavailable'
  return {
    ...stepRow(command, reply, VOCABULARY),
    ...(reason === 'controls-pending' && PENDING_DETAILS.has(pendingDetail) && { pendingDetail }),
    ...((phase === 'source' || phase === 'layout') && { phase }),
    ...(command === 'layout-read' && cardCounts(reply)),
    ...(wasUnread && isXiaohongshuLayoutReaderReason(readerReason) && { readerReason }),
  }
}

function cardCounts(
  readback: Reply,
): { cardCount: number; observedImageCount: number } | undefined {
  // An incomplete read, or cards that plainList doesn't accept within the limit of 48, give
  // undefined, and spreading that adds no counts to the row.
  const cards = plainList(readback.cards, XHS_LAYOUT_LIMITS.cards)
  if (readback.ready !== true || readback.complete !== true || !cards) return undefined
  // The cover has decorations instead of items, so its images aren't counted.
  const images = cards
    .flatMap((card) => ownValue(card, 'items'))
    .filter((item) => ownValue(item, 'kind') === 'image')
  return { cardCount: cards.length, observedImageCount: images.length }
}
