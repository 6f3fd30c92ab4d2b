/**
 * What the user confirmed about an article's images, and about where and when it was made. An adapter
 * that must name a date or a place takes it from here and never makes one up.
 */
import { isCalendarDay } from '#bridge/publishing-requests.ts'
import { hasExactKeys, isRecord, isText, oneOf } from '#bridge/shapes.ts'
import { sha256 } from '../../core/digest.ts'
import { publishFail } from '../publishing-error.ts'
import { canonicalJson } from './content-hash.ts'
import { MAX_IMAGES } from './prepared-content.ts'
import { hasControlCharacters } from './publishing-text.ts'

const IMAGE_KINDS = ['unknown', 'photo', 'logo', 'illustration', 'screenshot'] as const

export interface Place {
  name: string
  address: string
}

export interface ImageFact {
  assetId: string
  /** As the article's body writes it. */
  url: string
  name: string
  material: {
    kind: (typeof IMAGE_KINDS)[number]
    capturedOn: string
    location: Place
    confirmedAt: string
  }
}

/** Dates are YYYY-MM-DD; what wasn't given is empty. */
export type PublishingMaterials = { images: ImageFact[]; capturedOn: string; location: Place } & (
  | { version: 1 }
  | {
      version: 2
      publicationLocation: Place & { source: 'company-profile' | 'article' }
      publicationDate: string
    }
)

/** The article's facts and their hash as members to spread, checked; empty when it has none. */
export function readPublishingMaterials(article: {
  title?: unknown
  content?: unknown
  materials?: unknown
  materialsHash?: unknown
}): { materials?: PublishingMaterials; materialsHash?: string } {
  if (!('materials' in article) && !('materialsHash' in article)) return {}
  const { title, content, materials } = article
  if (isMaterials(materials)) {
    const materialsHash = sha256(canonicalJson([title, content, materials]))
    if (materialsHash === article.materialsHash) {
      return { materials: structuredClone(materials), materialsHash }
    }
  }
  return publishFail('INVALID_SERVER_RESPONSE', '发布素材快照无效，请刷新任务后重试')
}

type Test = (value: unknown) => boolean

function exactly(members: Record<string, Test>): Test {
  return (value) =>
    isRecord(value) &&
    hasExactKeys(value, Object.keys(members)) &&
    Object.entries(members).every(([key, test]) => test(value[key]))
}

function line(maxLength: number): Test {
  return (value) => isText(value, 0, maxLength) && !hasControlCharacters(value)
}

function isDate(value: unknown): boolean {
  return value === '' || isCalendarDay(value)
}

function isInstant(value: unknown): boolean {
  if (value === '') return true
  const form = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/u
  return typeof value === 'string' && form.test(value) && !Number.isNaN(Date.parse(value))
}

const PLACE = { name: line(200), address: line(500) }

const isImageFact = exactly({
  assetId: line(200),
  url: line(2048),
  name: line(200),
  material: exactly({
    kind: oneOf(IMAGE_KINDS),
    capturedOn: isDate,
    location: exactly(PLACE),
    confirmedAt: isInstant,
  }),
})

const SHOT_FACTS: Record<string, Test> = {
  images: (value) => Array.isArray(value) && value.length <= MAX_IMAGES && value.every(isImageFact),
  capturedOn: isDate,
  location: exactly(PLACE),
}

const VERSIONS = [
  exactly({ version: oneOf([1]), ...SHOT_FACTS }),
  exactly({
    version: oneOf([2]),
    ...SHOT_FACTS,
    publicationLocation: exactly({ source: oneOf(['company-profile', 'article']), ...PLACE }),
    publicationDate: isDate,
  }),
]

function isMaterials(value: unknown): value is PublishingMaterials {
  return VERSIONS.some((test) => test(value))
}
