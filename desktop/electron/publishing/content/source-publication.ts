import { hasExactKeys, isRecord } from '#bridge/shapes.ts'
import { sha256 } from '../../core/digest.ts'
import { publishFail } from '../publishing-error.ts'
import { contentHash } from './content-hash.ts'
import { hasControlCharacters, normalizePublishingText } from './publishing-text.ts'

const TITLE_POLICY = 'xhs-final-weight40-v1'
const MAX_TITLE_WEIGHT = 40

/** Ties the title that was chosen for a Xiaohongshu note to the article that it stands for. */
export interface SourcePublication {
  version: 1
  platformKey: 'xiaohongshu'
  titlePolicy: typeof TITLE_POLICY
  sourceTitle: string
  sourceContentHash: string
  publicationHash: string
}

interface Article {
  title?: unknown
  content?: unknown
  contentHash?: unknown
  sourcePublication?: unknown
}

/** The article's source publication as a member to spread, checked; empty when it has none. */
export function readSourcePublication(
  article: Article,
  platformKey = 'xiaohongshu',
): { sourcePublication?: SourcePublication } {
  if (!('sourcePublication' in article)) return {}
  const given = article.sourcePublication
  const { title, content } = article
  if (
    platformKey !== 'xiaohongshu' ||
    !isRecord(given) ||
    typeof given.sourceTitle !== 'string' ||
    typeof content !== 'string' ||
    !isFinalTitle(title) ||
    article.contentHash !== contentHash(title, content)
  ) {
    return refuse()
  }
  const sourcePublication = sourcePublicationOf(given.sourceTitle, title, content)
  const same =
    hasExactKeys(given, Object.keys(sourcePublication)) &&
    Object.entries(sourcePublication).every(([key, value]) => given[key] === value)
  return same ? { sourcePublication } : refuse()
}

/** How Xiaohongshu counts a title: what isn't ASCII counts twice, and so does "^". */
export function titleWeight(title: string): number {
  return title.length + (title.match(/[\u0080-\uFFFF^]/g)?.length ?? 0)
}

function sourcePublicationOf(
  sourceTitle: string,
  title: string,
  content: string,
): SourcePublication {
  const platformKey = 'xiaohongshu'
  const sourceContentHash = contentHash(sourceTitle, content)
  const hashed = [
    'vyr-source-publication/v1',
    platformKey,
    TITLE_POLICY,
    sourceContentHash,
    contentHash(title, content),
  ]
  return {
    version: 1,
    platformKey,
    titlePolicy: TITLE_POLICY,
    sourceTitle,
    sourceContentHash,
    publicationHash: sha256(JSON.stringify(hashed)),
  }
}

function isFinalTitle(title: unknown): title is string {
  return (
    typeof title === 'string' &&
    title === title.trim() &&
    normalizePublishingText(title) !== '' &&
    !/\p{Surrogate}/u.test(title) &&
    !hasControlCharacters(title) &&
    titleWeight(title) <= MAX_TITLE_WEIGHT
  )
}

function refuse(): never {
  publishFail('INVALID_SERVER_RESPONSE', '明确平台标题的来源快照无效，未继续发布')
}
