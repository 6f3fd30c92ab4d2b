import { hasVariant } from '../../kit/page/editor-kit.ts'
import { ADDRESSES, type CardArticle } from './note-contract.ts'
import { send } from './requests.ts'

export interface Card {
  fileId: string
  address: string
  /** The address under which the page shows it. */
  shown: string
}

/** Has the platform paint the cards, and fetches each. */
export async function generateCards(article: CardArticle): Promise<Card[]> {
  const request = { article_content: JSON.stringify(article), album_id: 0 }
  const generate = () => send('POST', `${ADDRESSES.generation}?_proxy_timeout=600000`, request)
  if (hasVariant('generates-twice')) await generate()
  const { data } = (await generate()) as { data: { article_images: string[] } }
  const [first] = data.article_images
  if (first && hasVariant('card-fetched-twice')) await downloadCard(first)
  return Promise.all(data.article_images.map(downloadCard))
}

export async function downloadCard(address: string): Promise<Card> {
  const picture = await (await fetch(address)).blob()
  const fileId = new URL(address).pathname.slice(1)
  return { fileId, address, shown: URL.createObjectURL(picture) }
}
