import { isText } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import { workspaceOf } from '../accounts/accounts.ts'
import { found, readBody, Refusal, type ServiceEnv } from '../../http.ts'
import { drawRipples } from '../../support/pictures.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'

export interface AlbumCategory {
  id: string
  ownerId: string
  name: string
  /** Belongs to the album itself and can't be deleted. */
  protected?: boolean
}

export interface AlbumImage {
  id: string
  ownerId: string
  name: string
  /** Its path below /uploads. */
  url: string
  categoryId?: string
  /** Typed by the user, or written by a model that looked at the image. */
  description?: string
}

/** Puts an image into an album. The service has no real ones, so each is a drawing of its own. */
export function addAlbumImage(store: Store, image: Omit<AlbumImage, 'id' | 'url'>): AlbumImage {
  const seed = store.uploads.size
  const file = `${seed.toString(16).padStart(64, '0')}.png`
  store.uploads.set(file, {
    type: 'image/png',
    // Drawn when it is read: most tests never look at a picture.
    get bytes() {
      return drawRipples(seed)
    },
  })
  const added = { ...image, id: crypto.randomUUID(), url: `/uploads/${file}` }
  store.albumImages.set(added.id, added)
  return added
}

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  const row = ({ id, name, protected: kept }: AlbumCategory) => {
    const images = [...store.albumImages.values()].filter(({ categoryId }) => categoryId === id)
    return { id, name, count: images.length, protected: kept ?? false }
  }
  const ownedBy = (ownerId: string) =>
    [...store.albumCategories.values()].filter((category) => category.ownerId === ownerId)

  app.get('/album/list', (c) => {
    const ownerId = workspaceOf(caller(c))
    const images = [...store.albumImages.values()].filter((image) => image.ownerId === ownerId)
    return c.json(images.map(({ ownerId: _owner, ...image }) => image))
  })

  app.get('/album/categories', (c) => c.json(ownedBy(workspaceOf(caller(c))).map(row)))

  app.post('/album/categories', async (c) => {
    const ownerId = workspaceOf(caller(c))
    const { name: typed } = await readBody(c)
    const name = typeof typed === 'string' ? typed.trim() : ''
    if (!isText(name, 1, 30)) throw new Refusal(400, '分类名称须为 1 至 30 个字符')
    if (ownedBy(ownerId).some((category) => category.name === name)) {
      throw new Refusal(409, '已有同名分类')
    }
    const category = { id: crypto.randomUUID(), ownerId, name }
    store.albumCategories.set(category.id, category)
    return c.json(row(category), 201)
  })

  app.delete('/album/categories/:id', (c) => {
    const ownerId = workspaceOf(caller(c))
    const category = found(
      store.albumCategories.get(c.req.param('id')),
      (record) => record.ownerId === ownerId,
    )
    if (category.protected) throw new Refusal(409, '默认分类不能删除')
    store.albumCategories.delete(category.id)
    for (const image of store.albumImages.values()) {
      if (image.categoryId === category.id) delete image.categoryId
    }
    return c.json({ ok: true })
  })

  return app
}
