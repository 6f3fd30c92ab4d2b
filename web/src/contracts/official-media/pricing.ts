/*
 * Reads the replies about a markup rule, both the preview and the receipt of applying it, into
 * typed objects, and throws when a member can't be read. A receipt carries all that a preview
 * does, so both go through the same parser.
 */
import { requireObject } from '../readers.ts'
import { MEDIA_INVALID, readCount, readList, readMoney, readName } from './fields.ts'

/** What a markup rule would do. Applying it quotes the `snapshot`, so it does that or nothing. */
export type PricingPreview = ReturnType<typeof parsePricingPreview>

export function parsePricingPreview(reply: unknown) {
  const preview = requireObject(reply, MEDIA_INVALID)
  // Read ahead of the samples, whose third argument depends on it: 3 changed give 3, 12 changed
  // give 5. An empty min or max is passed on as it stands instead of being read as money.
  const changed = readCount(preview.changed)
  return {
    samples: readList(preview.samples, '差价预览无法确认', Math.min(5, changed)).map(parseSample),
    matched: readCount(preview.matched),
    changed,
    min: preview.min === '' ? '' : readMoney(preview.min),
    max: preview.max === '' ? '' : readMoney(preview.max),
    snapshot: readName(preview.snapshot, 64),
  }
}

export function parsePricingReceipt(reply: unknown) {
  const { requestId, updated } = requireObject(reply, MEDIA_INVALID)
  return {
    ...parsePricingPreview(reply),
    requestId: readName(requestId),
    updated: readCount(updated),
  }
}

function parseSample(value: unknown) {
  const sample = requireObject(value, MEDIA_INVALID)
  return {
    id: readName(sample.id),
    name: readName(sample.name, 200),
    purchase: readMoney(sample.purchase, true),
    markup: readMoney(sample.markup, true),
    amount: readMoney(sample.amount),
  }
}
