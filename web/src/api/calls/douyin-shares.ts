/*
 * Handles the share settings and the life of a share made from an image-text work. Shares are
 * listed and created under the work's id; from then on a share is read, confirmed or cancelled by
 * its own id. The replies to those single-share requests all go through `parseDouyinWorkShare`, so
 * each step yields the same shape.
 */
import {
  parseDouyinShareProbe,
  parseDouyinShareSettings,
  parseDouyinWorkShare,
  parseDouyinWorkShares,
} from '../../contracts/media/douyin-share.ts'
import { call, path, write } from '../call.ts'

interface NewDouyinShare {
  title: string
  hashtags: readonly string[]
  imageIds: readonly string[]
  requestId: string
}

/** Image-text works that the user posts from a phone, by a code of the platform. */
export const douyinShares = {
  douyinShareSettings: () => call('GET', '/settings/douyin-share').then(parseDouyinShareSettings),
  saveDouyinShareSettings: (settings: object) =>
    write('PUT', '/settings/douyin-share', { body: settings }, parseDouyinShareSettings),
  // A `call` though it is a POST, so a failed probe isn't noted as a failed write.
  probeDouyinShareSettings: () =>
    call('POST', '/settings/douyin-share/probe', { body: {} }).then(parseDouyinShareProbe),

  douyinWorkShares: (workId: string) =>
    call('GET', path`/image-text/works/${workId}/douyin-shares`).then(parseDouyinWorkShares),
  createDouyinWorkShare: (workId: string, share: NewDouyinShare, idempotencyKey: string) =>
    write(
      'POST',
      path`/image-text/works/${workId}/douyin-shares`,
      {
        body: share,
        idempotencyKey,
      },
      parseDouyinWorkShare,
    ),

  douyinShareDetail: (shareId: string) =>
    call('GET', path`/douyin-shares/${shareId}`).then(parseDouyinWorkShare),
  // The empty object is sent as the JSON `{}`; without it `call` would send no body.
  confirmDouyinShareManual: (shareId: string) =>
    write(
      'POST',
      path`/douyin-shares/${shareId}/confirm-manual`,
      { body: {} },
      parseDouyinWorkShare,
    ),
  cancelDouyinShare: (shareId: string) =>
    write('POST', path`/douyin-shares/${shareId}/cancel`, { body: {} }, parseDouyinWorkShare),
}
