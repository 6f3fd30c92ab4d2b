import { asCount, asText, lenient } from '../lenient.ts'
import { listFromReply, nameList, numberOr, readId } from '../readers.ts'

const asMeasure = (value: unknown) => numberOr(value, null)

export const readVideo = lenient({
  id: readId,
  title: asText,
  description: asText,
  filename: asText,
  tags: nameList,
  mime: asText,
  bytes: asCount,
  durationSec: asMeasure,
  width: asMeasure,
  height: asMeasure,
  url: asText,
  posterUrl: asText,
  /** The album image that is its cover. */
  posterImageId: (value: unknown) => readId(value) || null,
  updatedAt: asText,
})

/** A video of the enterprise video library. */
export type EnterpriseVideo = ReturnType<typeof readVideo>

export function readVideos(reply: unknown): EnterpriseVideo[] {
  return listFromReply(reply).map(readVideo)
}
