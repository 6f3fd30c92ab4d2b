import { addAlbumImage } from '../families/media/album.ts'
import { IMAGE_TEXT } from '../families/content/image-text.ts'
import type { Store } from '../store.ts'
import { DEMO_IDS } from './accounts.ts'
import { daysAgo, minutesAgo } from './time.ts'

/** Newest first, with the number of images that were ordered and that came out. */
const WORKS: [title: string, texts: string[], ordered: number, done: number][] = [
  ['滤芯三年账本', ['棉芯半年一换', '活性炭一年一换', '反渗透膜两年一换'], 2, 2],
  ['装机前量四处', ['水槽净高', '进水阀', '插座', '下水口'], 1, 1],
  ['夏天喝水提醒', ['出门三天先放水', '水壶每周除垢', '冰块用净水做'], 3, 2],
  ['老房子第一杯水', ['早上先放一分钟', '发黄先查水管'], 1, 0],
  ['换芯只要三步', ['关进水阀', '按键泄压', '旋下旧芯'], 3, 3],
  ['废水的四个去处', ['拖地', '浇花', '冲厕所', '洗抹布'], 2, 2],
  ['冲奶粉用什么水', ['先净化再烧开', '晾到适温再冲'], 1, 1],
  ['看懂通量与废水比', ['通量决定出水快慢', '废水比看铭牌', '人多选大通量'], 4, 4],
]

export function seedImageText(store: Store): void {
  const ownerId = DEMO_IDS.user
  for (const [index, [title, texts, total, done]] of [...WORKS.entries()].toReversed()) {
    const isGrid = texts.length === 4
    const results = Array.from(
      { length: done },
      (_, image) => addAlbumImage(store, { ownerId, name: `${title} ${image + 1}` }, 'poster').id,
    )
    store.paidRequests.push({
      kind: IMAGE_TEXT,
      requestId: `work-${index + 1}`,
      ownerId,
      request: {
        template: isGrid ? 'multi-grid' : 'science',
        topic: `${title}，画面明亮，浅蓝色调`,
        imageCount: total,
        ...(isGrid ? { grid: { title, captions: texts } } : { science: { title, points: texts } }),
      },
      unitCost: 7,
      total,
      results,
      createdAt: daysAgo(store, 1 + index * 4),
      completedAt: minutesAgo(store, 1_438 + index * 5_760),
      error: done < total ? '图片供应商未能完成全部图片' : '',
      code: done < total ? 'SUPPLIER_FAILED' : '',
      perform: () => '',
    })
  }
}
