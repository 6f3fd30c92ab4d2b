import type { LibraryVideo } from '../families/media/videos.ts'
import type { Store } from '../store.ts'
import { fromBase64 } from '../support/bytes.ts'
import { DEMO_IDS } from './accounts.ts'
import { DEMO_CLIP } from './demo-clip.ts'
import { daysAgo } from './time.ts'

/** Newest first. All play the same clip, whatever duration they state. */
const VIDEOS: [title: string, durationSec: number | null, description: string][] = [
  ['示例净水品牌宣传片', 128, '从水源到杯中，两分钟认识示例净水的产品、工厂与服务。'],
  ['三分钟看懂滤芯', 183, '棉芯、活性炭与反渗透膜各自拦下什么，多久该换。'],
  ['厨下净水器安装全过程', 412, '师傅上门四十分钟：量尺寸、接进水、走管、通水检测。'],
  ['自己换芯只要三步', 47, ''],
  ['走进水质实验室：每一台净水器出厂之前都要经过的十二道检测工序完整记录', 3725, '完整版。'],
  ['创始人访谈：为什么做净水', 965, '谈十年前的第一台样机，以及为什么坚持公开滤芯价格。'],
  ['出水速度实测', 32, '接满一杯 250 毫升的水需要几秒。'],
  ['老房子改造案例', 214, '没有插座、水槽很浅的厨房怎么装。'],
  ['废水的四个去处', 58, '拖地、浇花、冲厕所、洗抹布。'],
  ['经销商培训：常见问题', null, ''],
  ['工厂开放日', 276, '三十个家庭参观总装线。'],
  ['夏季用水提醒', 25, '出门三天以上，回家先放水一分钟。'],
]
const DELETED: (typeof VIDEOS)[number] = ['旧版宣传片', 96, '']

export function seedVideos(store: Store): void {
  const { sha256, base64 } = DEMO_CLIP
  const content = fromBase64(base64)
  const file = `videos/${sha256}.mp4`
  store.uploads.set(file, { type: 'video/mp4', bytes: content })
  const posters = [...store.albumImages.keys()]

  for (const [index, entry] of [...[...VIDEOS, DELETED].entries()].toReversed()) {
    const [title, durationSec, description] = entry
    const isMeasured = durationSec !== null
    const video: LibraryVideo = {
      id: `video-${index + 1}`,
      ownerId: DEMO_IDS.user,
      title,
      description,
      filename: `${title}.mp4`,
      tags: title.includes('芯') ? ['保养'] : [],
      mime: 'video/mp4',
      bytes: content.length,
      sha256,
      durationSec,
      width: isMeasured ? 320 : null,
      height: isMeasured ? 180 : null,
      url: `/uploads/${file}`,
      posterImageId: isMeasured ? (posters[index * 2] ?? null) : null,
      updatedAt: daysAgo(store, 2 + index * 5),
    }
    const shelf = entry === DELETED ? store.deletedVideos : store.videos
    shelf.set(video.id, video)
  }
}
