import { hasVariant } from '../../kit/page/editor-kit.ts'
import { ADDRESSES, type CardArticle } from './note-contract.ts'
import { send } from './requests.ts'

export interface Card {
  fileId: string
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
  if (first && hasVariant('card-fetched-twice')) await download(first)
  return Promise.all(data.article_images.map(download))
}

async function download(address: string): Promise<Card> {
  const picture = await (await fetch(address)).blob()
  return { fileId: new URL(address).pathname.slice(1), shown: URL.createObjectURL(picture) }
}
