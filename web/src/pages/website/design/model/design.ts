import { isRecord } from '#bridge/shapes.ts'
import { swapped } from '../../../../domain/swapped.ts'

/**
 * A designed website. The service is the authority on it: the console changes the members that it
 * knows, and sends all others back as they came.
 */
export interface WebsiteDesign {
  style: string
  palette: string
  typography: string
  spacing: string
  pages: DesignPage[]
  contentSections?: unknown[]
  contentLayoutLocked?: boolean
}

export interface DesignPage {
  slug: string
  title: string
  sections: DesignSection[]
}

export interface DesignSection {
  kind: string
  title: string
  body: string
  imageId?: string
  items?: DesignItem[]
  /** The knowledge that the module was written from. */
  sourceIds?: string[]
  ctaLabel?: string
  /** A page's slug, or "none" for no button; without it the button leads to the contact block. */
  ctaTarget?: string
}

export interface DesignItem {
  title: string
  text: string
  imageId?: string
}

export function readDesign(value: unknown): WebsiteDesign | undefined {
  return isRecord(value) ? (value as unknown as WebsiteDesign) : undefined
}

export function sectionTitle({ title }: DesignSection, index: number): string {
  return title || `模块 ${index + 1}`
}

/** A copy with the changes made; a member that is set to undefined is removed. */
export function patched<T extends object>(record: T, changes: Partial<T>): T {
  const members = Object.entries({ ...record, ...changes })
  return Object.fromEntries(members.filter(([, value]) => value !== undefined)) as T
}

export function withSections(
  design: WebsiteDesign,
  page: DesignPage,
  sections: DesignSection[],
): WebsiteDesign {
  return {
    ...design,
    pages: design.pages.map((one) => (one === page ? { ...one, sections } : one)),
  }
}

/** The modules after a move; nothing where none is allowed. The home page keeps its first module. */
export function movedSections({ slug, sections }: DesignPage, index: number, direction: -1 | 1) {
  const other = index + direction
  const first = slug === 'home' ? 1 : 0
  const isAllowed = Math.min(index, other) >= first && other < sections.length
  return isAllowed ? swapped(sections, index, other) : undefined
}
