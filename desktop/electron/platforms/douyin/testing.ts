import { createHash } from 'node:crypto'
import type { DouyinVideo } from './content/douyin-claim.ts'

export const VIDEO_FILE = Buffer.from('\0\0\0\x18ftypisom and the film', 'latin1')

export const VIDEO: DouyinVideo = {
  version: 1,
  videoId: 'one',
  url: `/uploads/videos/${'b'.repeat(64)}.mp4`,
  mime: 'video/mp4',
  bytes: VIDEO_FILE.length,
  sha256: createHash('sha256').update(VIDEO_FILE).digest('hex'),
  durationSec: null,
  width: null,
  height: null,
  posterUrl: '',
  caption: '描述',
}
