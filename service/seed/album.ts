import { addAlbumImage } from '../families/media/album.ts'
import type { Store } from '../store.ts'
import { DEMO_IDS } from './accounts.ts'

const CATEGORIES: [name: string, images: number][] = [
  ['产品图', 14],
  ['安装案例', 9],
  ['工厂与实验室', 6],
  ['资质证书', 4],
  ['滤芯细节', 0],
]

export function seedAlbum(store: Store): void {
  const ownerId = DEMO_IDS.user
  for (const [name, images] of CATEGORIES) {
    const category = { id: crypto.randomUUID(), ownerId, name }
    store.albumCategories.set(category.id, category)
    for (let number = 1; number <= images; number += 1) {
      addAlbumImage(store, { ownerId, name: `${name} ${number}`, categoryId: category.id })
    }
  }
}
