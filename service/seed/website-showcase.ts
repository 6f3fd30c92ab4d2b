import { videosOf } from '../families/media/videos.ts'
import { productPage } from '../families/website/products.ts'
import { ownedBy, websiteOf } from '../families/website/website-records.ts'
import type { Store } from '../store.ts'
import { DEMO_IDS } from './accounts.ts'
import { daysAgo } from './time.ts'

/** The first knowledge item changed two days ago: pages built from it before that are stale. */
const PRODUCTS: [key: string, name: string, knowledge: number[], builtDaysAgo?: number][] = [
  ['s600', '厨下净水器 S600', [2, 1, 5], 6],
  ['filters', '原厂滤芯套装', [1, 6], 6],
  ['s800', '大通量净水器 S800', [6, 5], 4],
  ['campus', '校园直饮水方案', [4, 5], 4],
  ['installation', '上门安装与售后', [3], 4],
  ['regions', '外地寄送与视频指导', [7], 4],
  ['trade-in', '以旧换新（已结束）', [3, 7], 9],
  ['whole-house', '全屋净水系统', [8]],
]

export function seedWebsiteProducts(store: Store): void {
  const images = ownedBy(store.albumImages, DEMO_IDS.user)
  websiteOf(store, DEMO_IDS.user).products = PRODUCTS.map(([key, name, numbers, days], index) => {
    const page = productPage(numbers.flatMap((n) => store.knowledge.get(`knowledge-${n}`) ?? []))
    return {
      id: `product-${index + 1}`,
      key,
      name,
      ...page,
      ...(!days && { content: '', html: '', generated: false }),
      coverImageId: days ? (images[index]?.id ?? '') : '',
      visible: key !== 'trade-in',
      sortOrder: index,
      updatedAt: days ? daysAgo(store, days) : '',
    }
  })
}

export function seedWebsiteVideos(store: Store): void {
  websiteOf(store, DEMO_IDS.user).videos = videosOf(store, DEMO_IDS.user)
    .slice(0, 4)
    .map(({ id, url, title, description, posterImageId }) => ({
      id: `site-${id}`,
      videoId: id,
      url,
      title,
      description,
      posterImageId,
    }))
}
