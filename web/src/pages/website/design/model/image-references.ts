/*
 * Builds the list of images offered for a module and tells whether a module uses one that is gone.
 * Candidates and album are merged by id, then labelled with their origin and sorted by whether
 * their category belongs to the module's knowledge. The missing check looks at the album alone, so
 * an image can be on offer and missing at once.
 */
import type { DesignReply } from './design-reply.ts'
import type { DesignSection } from './design.ts'

export const UNNAMED_IMAGE = '未命名图片'

export interface ImageChoice {
  id: string
  /** Its name, and where it comes from. */
  label: string
}

/** The last generation's candidates, then the album; what fits the module's knowledge comes first. */
export function designImageChoices(
  reply: DesignReply,
  { sourceIds }: DesignSection,
): ImageChoice[] {
  // A Map keeps the place of an id that is set again, so an album image that was also a candidate
  // stays among the candidates and appears once.
  const images = new Map<string, { name: string; categoryId?: string; frozen?: boolean }>()
  for (const { id, name } of reply.candidateImages) images.set(id, { name, frozen: true })
  for (const { id, name, categoryId } of reply.images) {
    const candidate = images.get(id)
    // The album's name wins, and the candidate's fills in when it is empty; the spread keeps the
    // `frozen` mark.
    images.set(id, { ...candidate, name: name || (candidate?.name ?? ''), categoryId })
  }
  const fitting = reply.knowledge
    .filter(({ id }) => sourceIds?.includes(id))
    .flatMap(({ albumCategoryIds }) => albumCategoryIds)

  // A recommended image with the category 产品 gets 主机（★ 推荐 · 产品）. Otherwise the category name
  // stands alone, and without one the label says candidate or album.
  return Array.from(images, ([id, { name, categoryId = '', frozen }]) => {
    const category = categoryName(reply, categoryId)
    const recommended = fitting.includes(categoryId)
    const plain = category || (frozen ? '生成候选' : '相册')
    const origin = recommended ? `★ 推荐${category && ` · ${category}`}` : plain
    return { id, recommended, label: `${name || UNNAMED_IMAGE}（${origin}）` }
  }).toSorted((a, b) => Number(b.recommended) - Number(a.recommended))
}

export function categoryName({ albumCategories }: DesignReply, categoryId: string): string {
  return albumCategories.find(({ id }) => id === categoryId)?.name ?? ''
}

/** Also a candidate is missing once it has left the album. */
export function usesMissingImage(section: DesignSection, { images }: DesignReply): boolean {
  // Looks at the module's own image and those of its items. An empty or absent id means no image,
  // not a missing one.
  return [section, ...(section.items ?? [])].some(
    ({ imageId }) => imageId && !images.some(({ id }) => id === imageId),
  )
}
