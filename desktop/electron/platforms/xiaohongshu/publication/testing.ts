import { XIAOHONGSHU } from '../../../core/settings/platforms.ts'
import { FakePage, NOTE } from '../shared/testing.ts'
import { CREATOR_ORIGIN } from '../xiaohongshu-addresses.ts'
import {
  attachXiaohongshuPublicationObserver,
  type PublicationObserverOptions,
} from './publication-observer.ts'

export const NONCE = '11111111-1111-4111-8111-111111111111'
const ENDPOINT = `https://${XIAOHONGSHU.apiHost}/web_api/sns/v2/note`
export const SUCCESS = { success: true, result: 0, data: { id: NOTE.noteId } }

export interface PostChanges {
  desc?: string
  ids?: string[]
  traceIds?: string[]
  origin?: number
  /** Null for none. */
  answer?: object | null
  event?: object
  response?: object
}

/** A final form under observation, and the platform's publish request on it. */
export async function observedForm(options?: PublicationObserverOptions) {
  const page = new FakePage(`${CREATOR_ORIGIN}/publish/publish`)
  const observer = attachXiaohongshuPublicationObserver(page.contents, options)
  const { title, caption, declareAI } = NOTE
  await observer.begin({ nonce: NONCE, title, caption, cardCount: 2, declareAI })

  function post(changes: PostChanges = {}): void {
    const {
      desc = caption,
      ids = NOTE.postedIds,
      traceIds = ids,
      origin = 2,
      answer = SUCCESS,
    } = changes
    const postData = JSON.stringify({
      common: {
        title,
        desc,
        capa_trace_info: {
          contextJson: JSON.stringify({ longTextToImage: { imageFileIds: traceIds } }),
        },
        business_binds: JSON.stringify({ userDeclarationBind: { origin } }),
      },
      image_info: { images: ids.map((id) => ({ file_id: id, width: 3, height: 4 })) },
    })
    page.exchange({ url: ENDPOINT, method: 'POST', postData }, answer, changes)
  }
  return { page, observer, post }
}
