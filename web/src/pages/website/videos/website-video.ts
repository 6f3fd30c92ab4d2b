import { asText, lenient } from '../../../contracts/lenient.ts'
import type { EnterpriseVideo } from '../../../contracts/media/video.ts'
import { numberOr, readId } from '../../../contracts/readers.ts'
import { cutText } from '../../../domain/text/cut-text.ts'
import { newRequestId } from '../../../domain/request-id.ts'

export const VIDEO_DESCRIPTION_MAX = 1000

const readEntry = lenient({
  id: readId,
  videoId: readId,
  url: asText,
  title: asText,
  description: asText,
  posterImageId: (id) => readId(id) || null,
  posterUrl: asText,
  durationSec: (seconds) => numberOr(seconds, null),
  videoTitle: asText,
})

/** A video of the library as the website shows it, with a title and a poster of its own. */
export type WebsiteVideo = ReturnType<typeof readEntry>

export function toWebsiteVideo(value: unknown): WebsiteVideo {
  const entry = readEntry(value)
  return { ...entry, title: entry.title || entry.videoTitle }
}

export function entryFor(video: EnterpriseVideo): WebsiteVideo {
  // The library allows longer descriptions than the website.
  const description = cutText(video.description, VIDEO_DESCRIPTION_MAX)
  return readEntry({
    ...video,
    id: newRequestId(),
    videoId: video.id,
    videoTitle: video.title,
    description,
  })
}

export function toVideoPayload({ id, videoId, title, description, posterImageId }: WebsiteVideo) {
  return { id, videoId, title, description, posterImageId }
}
