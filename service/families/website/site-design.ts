import { isRecord, isText, oneOf } from '#bridge/shapes.ts'
import { isList, isName, Refusal } from '../../http.ts'

const STYLES = ['portfolio', 'services', 'academy', 'corporate', 'minimal'] as const
const PALETTES = ['forest', 'ocean', 'ink', 'sand', 'crimson', 'slate'] as const
const KINDS = ['hero', 'text', 'cards', 'steps', 'faq', 'gallery', 'contact'] as const
const SOURCES = ['banners', 'profile', 'products', 'gallery', 'videos', 'articles'] as const

export type Style = (typeof STYLES)[number]
export type Palette = (typeof PALETTES)[number]
export type Source = (typeof SOURCES)[number]

export const isStyle = oneOf(STYLES)
export const isPalette = oneOf(PALETTES)

export interface SiteDesign {
  style: Style
  palette: Palette
  typography: 'serif' | 'sans'
  spacing: 'airy' | 'compact'
  pages: SitePage[]
  contentSections?: Placement[]
  contentLayoutLocked?: boolean
}

export interface SitePage {
  slug: string
  title: string
  sections: Section[]
}

export interface Section {
  kind: (typeof KINDS)[number]
  title: string
  body: string
  imageId?: string
  items: { title: string; text: string; imageId?: string }[]
  sourceIds?: string[]
  ctaLabel?: string
  ctaTarget?: string
}

export interface Placement {
  source: Source
  page: string
  placement: 'after-hero' | 'middle' | 'end' | 'hidden'
}

/** What a template starts with. */
export const STYLE_DEFAULTS = {
  portfolio: { palette: 'forest', typography: 'serif' },
  services: { palette: 'ocean', typography: 'sans' },
  academy: { palette: 'ocean', typography: 'serif' },
  corporate: { palette: 'ink', typography: 'sans' },
  minimal: { palette: 'slate', typography: 'sans' },
} as const

export function parseDesign(value: unknown): SiteDesign {
  const isValid =
    isRecord(value) &&
    isStyle(value.style) &&
    isPalette(value.palette) &&
    oneOf(['serif', 'sans'])(value.typography) &&
    oneOf(['airy', 'compact'])(value.spacing) &&
    isList(value.pages, isPage, 1, 6) &&
    isList(value.contentSections ?? [], isRecord, 0, SOURCES.length)
  if (!isValid) throw new Refusal(400, '设计草稿格式无效')
  return value as unknown as SiteDesign
}

/** Where each source stands: where the user put it, or at its usual place. */
export function placementsOf({ pages, contentSections = [] }: SiteDesign): Placement[] {
  const has = (slug: string) => pages.some((page) => page.slug === slug)
  const stored = contentSections.filter(({ source, page }) => SOURCES.includes(source) && has(page))
  const others = SOURCES.filter((source) => !stored.some((entry) => entry.source === source))
  return stored.concat(
    others.map((source) => ({
      source,
      page: source === 'profile' && has('about') ? 'about' : 'home',
      placement: source === 'banners' ? 'after-hero' : 'end',
    })),
  )
}

export function imageIdsOf({ pages }: SiteDesign): string[] {
  const holders = pages.flatMap((page) => page.sections).flatMap((one) => [one, ...one.items])
  return [...new Set(holders.flatMap(({ imageId }) => imageId ?? []))]
}

function isPage(value: unknown): value is SitePage {
  return (
    isRecord(value) &&
    isName(value.slug) &&
    isName(value.title) &&
    isList(value.sections, isSection, 0, 30)
  )
}

function isSection(value: unknown): value is Section {
  return (
    isRecord(value) &&
    oneOf(KINDS)(value.kind) &&
    isText(value.title, 0, 120) &&
    isText(value.body, 0, 1800) &&
    isText(value.ctaLabel ?? '', 0, 40) &&
    isList(value.items, isItem, 0, 30)
  )
}

function isItem(value: unknown): value is Section['items'][number] {
  return isRecord(value) && isText(value.title, 0, 120) && isText(value.text, 0, 900)
}
