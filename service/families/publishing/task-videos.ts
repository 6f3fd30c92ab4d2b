/** The video of a Douyin task. It is fixed when the task is made, whatever becomes of the library. */
export interface TaskVideo {
  version: 1
  videoId: string
  /** Below /uploads/videos. */
  url: string
  mime: 'video/mp4' | 'video/webm'
  bytes: number
  sha256: string
  durationSec: number | null
  width: number | null
  height: number | null
  /** Below /uploads; empty without a cover. */
  posterUrl: string
  caption: string
}
