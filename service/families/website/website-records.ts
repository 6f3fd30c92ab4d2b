import type { ServiceContext } from '../../http.ts'
import { caller } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import type { SiteDesign } from './site-design.ts'
import type { SiteContent } from './site-content.ts'

/** Everything that one account has saved for its website. Visitors see only `published`. */
export interface Website {
  ownerId: string
  /** The bound host name; empty without one. */
  domain: string
  /** The user's own domain as it was saved, bound or not. Nobody else can ask for it. */
  reservedDomain?: string
  filingNumber: string
  profile: { content: string; version: number }
  banners: { id: string; imageId: string; url: string; title: string; description: string }[]
  gallery: { categories: string[]; imageIds: string[] }
  links: { id: string; name: string; url: string; sortOrder: number }[]
  products: WebsiteProduct[]
  videos: WebsiteVideo[]
  draft?: { design: SiteDesign; updatedAt: string }
  /** Counts the saves of the draft. */
  version: number
  /** The images that the last generation could choose from. */
  candidateImages: { id: string; name: string }[]
  /** The published designs, the newest first. */
  revisions: { id: string; createdAt: string; design: SiteDesign }[]
  published?: { revision: number; at: string; content: SiteContent; design?: SiteDesign }
}

export interface WebsiteProduct {
  id: string
  key: string
  name: string
  knowledgeIds: string[]
  coverImageId: string
  /** The built page as plain text, and as HTML. */
  content: string
  html: string
  visible: boolean
  generated: boolean
  sortOrder: number
  /** When its page was last built. */
  updatedAt: string
}

export interface WebsiteVideo {
  id: string
  videoId: string
  url: string
  title: string
  description: string
  posterImageId: string | null
}

/** Every account has a website, empty at first. */
export function websiteOf(store: Store, ownerId: string): Website {
  const website = store.websites.get(ownerId) ?? {
    ownerId,
    domain: '',
    filingNumber: '',
    profile: { content: '', version: 0 },
    banners: [],
    gallery: { categories: [], imageIds: [] },
    links: [],
    products: [],
    videos: [],
    version: 0,
    candidateImages: [],
    revisions: [],
  }
  store.websites.set(ownerId, website)
  return website
}

export function ownWebsite(c: ServiceContext, store: Store): Website {
  return websiteOf(store, caller(c, 'user').id)
}

/** The account's records of one kind. */
export function ownedBy<T extends { ownerId: string }>(
  records: Map<string, T>,
  ownerId: string,
): T[] {
  return [...records.values()].filter((record) => record.ownerId === ownerId)
}

export function saveDraft(store: Store, website: Website, design: SiteDesign): void {
  website.draft = { design, updatedAt: store.now().toISOString() }
  website.version += 1
}
