import { MAX_IMAGE_BYTES } from '../../desktop/electron/publishing/content/publishing-images.ts'
import { drawPicture } from '../../service/support/pictures/pictures.ts'
import { bindAccount } from '../../tests/client/accounts.ts'
import { openGround } from '../../tests/client/ground.ts'
import { addTask, Execution } from '../../tests/client/publishing.ts'
import { longestPause } from './host.ts'

const CHARACTERS = 200_000
const IMAGES = 8
const PARAGRAPH = '<p>水硬的地方选<strong>反渗透</strong>，滤芯半年一换，出水要快，废水要少。</p>'

/** The host's longest pause from the claim of the largest article until its editor is opened. */
export async function longArticlePause(): Promise<number> {
  const { client, service, sites, close } = await openGround()
  try {
    const { articles, uploads } = service.store
    const task = addTask(service, await bindAccount(client, 'zhihu'), { images: IMAGES })
    const article = articles.get(task.row.articleId)!
    const room = CHARACTERS - article.content.length
    article.content += PARAGRAPH.repeat(Math.floor(room / PARAGRAPH.length))
    for (const [index, url] of article.imageUrls.entries()) {
      const bytes = new Uint8Array(MAX_IMAGE_BYTES / IMAGES)
      bytes.set(drawPicture(index))
      uploads.set(url.replace('/uploads/', ''), { type: 'image/png', bytes })
    }
    sites.faults.add('GET zhuanlan.zhihu.com/write', { kind: 'silent' })
    return await longestPause(client, async () => {
      await (await Execution.start(client, task)).until({ phase: 'preparing' })
    })
  } finally {
    await close()
  }
}
