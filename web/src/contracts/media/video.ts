import { asCount, asText, lenient, numberOrNull } from '../lenient.ts'
import { listFromReply, nameList, readId } from '../readers.ts'

export const readVideo = lenient({
  id: readId,
  title: asText,
  description: asText,
  filename: asText,
  tags: nameList,
  mime: asText,
  bytes: asCount,
  durationSec: numberOrNull,
  width: numberOrNull,
  height: numberOrNull,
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
