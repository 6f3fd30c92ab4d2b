import type { LibraryVideo } from '../media/videos.ts'

type Content = 'url' | 'mime' | 'bytes' | 'sha256' | 'durationSec' | 'width' | 'height'

/** The video of a Douyin task. It is fixed when the task is made, whatever becomes of the library. */
export interface TaskVideo extends Pick<LibraryVideo, Content> {
  version: 1
  videoId: string
  /** Below /uploads; empty without a cover. */
  posterUrl: string
  caption: string
}
