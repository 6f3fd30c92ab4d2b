import { asObject, keyOf } from '../../../../contracts/readers.ts'
import { patched, type WebsiteDesign } from './design.ts'

/** What the user keeps in the other tabs, and where it is managed. */
export const CONTENT_SOURCES = {
  banners: { label: 'Banner 轮播', link: '/website?tab=banners', linkText: '管理轮播' },
  profile: { label: '企业简介', link: '/website?tab=about', linkText: '编辑简介' },
  products: { label: '产品与服务', link: '/website?tab=categories', linkText: '管理产品' },
  gallery: { label: '企业风采', link: '/website?tab=gallery', linkText: '管理风采' },
  videos: { label: '视频展示', link: '/website?tab=videos', linkText: '管理视频' },
  articles: {
    label: '资讯与定时文章',
    link: '/generation/articles?state=website',
    linkText: '管理文章',
  },
}

export const PLACEMENT_LABELS = {
  'after-hero': '首屏之后（顶部重点）',
  middle: '页面中部（核心模块后）',
  end: '页面末尾（收尾阅读）',
  hidden: '暂不展示（保留原资料）',
}

export interface ContentPlacement {
  source: keyof typeof CONTENT_SOURCES
  page: string
  placement: keyof typeof PLACEMENT_LABELS
}

const isSource = keyOf(CONTENT_SOURCES)
export const isPlacement = keyOf(PLACEMENT_LABELS)

/** Every source once: the stored ones in their order, then the others at their usual places. */
export function contentSectionLayout({
  pages,
  contentSections,
}: WebsiteDesign): ContentPlacement[] {
  const slugs = pages.map(({ slug }) => slug)
  const home = slugs.includes('home') ? 'home' : (slugs[0] ?? 'home')
  const unplaced = Object.keys(CONTENT_SOURCES).map((source) => ({ source }))

  const layout: ContentPlacement[] = []
  for (const entry of [...(contentSections ?? []), ...unplaced]) {
    const { source, page, placement } = asObject(entry)
    if (!isSource(source) || layout.some((taken) => taken.source === source)) continue
    const usualPage = source === 'profile' && slugs.includes('about') ? 'about' : home
    const usualPlacement = source === 'banners' ? 'after-hero' : 'end'
    layout.push({
      source,
      page: slugs.find((slug) => slug === page) ?? usualPage,
      placement: isPlacement(placement) ? placement : usualPlacement,
    })
  }
  return layout
}

/** The index of the nearest entry on the same page and in the same placement; else -1. */
export function zoneNeighbour(
  layout: ContentPlacement[],
  index: number,
  direction: -1 | 1,
): number {
  const entry = layout[index]
  if (!entry || entry.placement === 'hidden') return -1
  for (let at = index + direction; at >= 0 && at < layout.length; at += direction) {
    if (layout[at]?.page === entry.page && layout[at]?.placement === entry.placement) return at
  }
  return -1
}

/** A stored layout is locked, and outlasts the next generation. Without one it is unlocked. */
export function withLayout(design: WebsiteDesign, layout?: ContentPlacement[]): WebsiteDesign {
  return patched(design, { contentSections: layout, contentLayoutLocked: layout && true })
}
