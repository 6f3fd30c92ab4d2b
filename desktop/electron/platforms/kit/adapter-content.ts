import type { PlatformKey } from '#bridge/platforms.ts'
import type { HttpFetch } from '../../core/http.ts'
import type {
  ClaimedArticle,
  ExecuteOptions,
  PrepareOptions,
} from '../../publishing/adapter-contract.ts'
import type { LoadedContent, PreparedContent } from '../../publishing/content/prepared-content.ts'
import {
  preparePublishingContent,
  textOnlyPublishingContent,
} from '../../publishing/content/publishing-content.ts'
import { loadPublishingImages } from '../../publishing/content/publishing-images.ts'
import { normalizePublishingText } from '../../publishing/content/publishing-text.ts'
import { publishFail } from '../../publishing/publishing-error.ts'
import { PUBLISHING_PLATFORMS } from '../../publishing/publishing-platforms.ts'
import type { RunTiming } from './adapter-run.ts'
import type { ContentSpec } from './common-commands.ts'

/** What every adapter is built with. */
export interface AdapterOptions extends Partial<RunTiming> {
  /** The service's origin, from which images are loaded. */
  apiBase: string
  fetch: HttpFetch
}

/** A title of nothing but zero-width characters would match an empty field. */
export function prepareWithVisibleTitle(
  platformKey: PlatformKey,
  article: ClaimedArticle,
  invisibleTitleText: string,
): PreparedContent {
  const platform = PUBLISHING_PLATFORMS[platformKey]
  const content = preparePublishingContent(article, platform)
  if (!normalizePublishingText(content.title)) {
    publishFail(`${platform.errorPrefix}_TITLE_INVALID`, invisibleTitleText)
  }
  return content
}

/** Brings in the images of prepared content, or drops them where the task wants text only. */
export function loadContent(
  platformKey: PlatformKey,
  content: PreparedContent,
  { imagePolicy, signal }: PrepareOptions,
  { apiBase, fetch }: AdapterOptions,
): Promise<LoadedContent> {
  const wanted = imagePolicy === 'text-only' ? textOnlyPublishingContent(content) : content
  const { errorPrefix } = PUBLISHING_PLATFORMS[platformKey]
  return loadPublishingImages(wanted, { apiBase, fetch, errorPrefix, signal })
}

/** Drops the images of content that comes prepared, too, where the task wants text only. */
export function applyImagePolicy<Content extends LoadedContent>(
  request: ExecuteOptions<Content>,
): ExecuteOptions<Content> {
  const { prepared, imagePolicy } = request
  if (!prepared || imagePolicy !== 'text-only') return request
  return { ...request, prepared: textOnlyPublishingContent(prepared) }
}

/** What a page is told of the content: of the images only their markers. */
export function contentSpec(content: PreparedContent<{ marker: string }>): ContentSpec {
  const { title, text, formats, images } = content
  return { title, text, formats, images: images.map(({ marker }) => ({ marker })) }
}
