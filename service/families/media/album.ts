import { isText } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import { workspaceOf } from '../accounts/accounts.ts'
import { found, readBody, Refusal, type ServiceEnv } from '../../http.ts'
import { drawPicture, type Motif } from '../../support/pictures/pictures.ts'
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
  tags?: string[]
  material?: MaterialInfo
  bytes: number
  updatedAt: string
}

/** What a person has confirmed about an image. Only a photo has a day and a place. */
export interface MaterialInfo {
  kind: 'unknown' | 'photo' | 'logo' | 'illustration' | 'screenshot'
  capturedOn: string
  location: { name: string; address: string }
  confirmedAt: string
}

/** About the size of every drawing. */
const DRAWING_BYTES = 45_000

type NewImage = Omit<AlbumImage, 'id' | 'url' | 'bytes' | 'updatedAt'>

/** Puts an image into an album. The service has no real ones, so each is a drawing of its own. */
export function addAlbumImage(store: Store, image: NewImage, motif?: Motif): AlbumImage {
  let seed = store.uploads.size
  // Purged files leave gaps in the numbers.
  while (store.uploads.has(drawingName(seed))) seed += 1
  const file = drawingName(seed)
  store.uploads.set(file, {
    type: 'image/png',
    // Drawn when it is read: most tests never look at a picture.
    get bytes() {
      return drawPicture(seed, motif)
    },
  })
  const stored = { url: `/uploads/${file}`, bytes: DRAWING_BYTES }
  const added = {
    ...image,
    ...stored,
    id: crypto.randomUUID(),
    updatedAt: store.now().toISOString(),
  }
  store.albumImages.set(added.id, added)
  return added
}

function drawingName(seed: number): string {
  return `${seed.toString(16).padStart(64, '0')}.png`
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
