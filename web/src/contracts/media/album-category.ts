import { ensure, isNumber, optional, pick, text } from '../readers.ts'

const CATEGORY = {
  id: text(),
  name: text(),
  count: optional((value): value is number => isNumber(value) && value >= 0),
}

export interface AlbumCategoryOption {
  id: string
  name: string
  count: number
}

/** The categories that a form offers. One that is malformed refuses them all. */
export function parseAlbumCategories(reply: unknown): AlbumCategoryOption[] {
  const message = '相册分类响应格式无效'
  ensure(Array.isArray(reply), message)
  return reply.map((entry) => {
    const { id, name, count = 0 } = pick(entry, CATEGORY, message)
    return { id, name, count }
  })
}
