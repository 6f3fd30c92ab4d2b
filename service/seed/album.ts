import { addAlbumImage, type AlbumImage } from '../families/media/album.ts'
import type { Store } from '../store.ts'
import type { Motif } from '../support/pictures/pictures.ts'
import { DEMO_IDS } from './accounts.ts'

const CATEGORIES: [name: string, images: number, motifs: Motif[]][] = [
  ['产品图', 14, ['purifier', 'filters', 'purifier']],
  ['安装案例', 9, ['kitchen']],
  ['工厂与实验室', 6, ['laboratory']],
  ['资质证书', 4, ['certificate']],
  ['滤芯细节', 0, []],
]

const confirmedAt = '2024-06-01T02:00:00.000Z'
const photo = (capturedOn: string, name: string, address: string) =>
  ({ kind: 'photo', capturedOn, location: { name, address }, confirmedAt }) as const

/** What the user has added to some images, by their names. */
const DETAILS: Record<string, Partial<AlbumImage>> = {
  '产品图 1': {
    tags: ['厨下机', '主图'],
    description: '白色厨下净水器的正面，旁边是一杯清水，背景为浅蓝色，适合作为产品介绍的首图。',
  },
  '产品图 2': { tags: ['台式机'], material: photo('', '', '') },
  '产品图 5': { tags: ['滤芯', '剖面', '反渗透'] },
  '安装案例 8': { material: photo('2024-04-12', '示例花园小区', '浙江省杭州市示例路 18 号') },
  '工厂与实验室 6': { material: photo('2024-05-20', '示例净水工厂', '浙江省宁波市示例大道 6 号') },
}

export function seedAlbum(store: Store): void {
  const ownerId = DEMO_IDS.user
  for (const [name, images, motifs] of CATEGORIES) {
    const category = { id: crypto.randomUUID(), ownerId, name }
    store.albumCategories.set(category.id, category)
    for (let number = 1; number <= images; number += 1) {
      const image = { ownerId, name: `${name} ${number}`, categoryId: category.id }
      addAlbumImage(
        store,
        { ...image, ...DETAILS[image.name] },
        motifs[(number - 1) % motifs.length],
      )
    }
  }
  for (const name of ['旧版主图', '旧版包装']) {
    const image = addAlbumImage(store, { ownerId, name })
    store.albumImages.delete(image.id)
    store.deletedAlbumImages.set(image.id, image)
  }
}
