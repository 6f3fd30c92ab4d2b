/** What the platform sends and gets for the note of the layout's tests. */
import { XIAOHONGSHU } from '../../../core/settings/platforms.ts'
import { CARDS, imageKey, PREPARED, type Item } from '../layout/proof/testing.ts'

export const CARD_URLS = [0, 1, 2].map(
  (index) => `https://cards.${XIAOHONGSHU.imageDomain}/card-${index}?sign=1`,
)

export function imageNode(index: number, entry: object = {}, attrs: object = {}): object {
  const imgs = [{ src: `${imageKey(index)}?sign=2`, percent: 100, ...entry }]
  return { type: 'image', attrs: { imgs, ...attrs } }
}

export function requestBody(bodies = CARDS, changes: object = {}): string {
  const toNode = (item: Item) => {
    if (typeof item === 'number') return imageNode(item)
    if (typeof item === 'object') return item
    return { type: 'paragraph', content: [{ type: 'text', text: item }] }
  }
  const texts = { authorText: '', summeryText: '', readingStats: '', imgPath: '' }
  const cover = { titleText: PREPARED.title, ...texts, coverImages: [], styleType: 2, ...changes }
  const cards = bodies.map((items) => ({ type: 'doc', content: items.map(toNode) }))
  return JSON.stringify({
    article_content: JSON.stringify({ config: { cover }, cards }),
    album_id: 0,
  })
}

export function responseBody(addresses = CARD_URLS): string {
  return JSON.stringify({ code: 0, success: true, data: { article_images: addresses } })
}
