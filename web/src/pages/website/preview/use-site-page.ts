import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import { pause } from '../../../domain/time/deadline.ts'
import { buildSitePreview } from '../../../features/previews/site-preview.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { previewDocument, type OpeningPlace } from './frame-document.ts'

interface SitePageOptions<Reply> {
  /** Names all that the page depends on. */
  key: string
  load: (signal: AbortSignal) => Promise<Reply>
  failure: string
  enabled?: boolean
  /** Waits this long before asking, so that a burst of changes makes one request. */
  delayMs?: number
  openAt?: OpeningPlace
}

/** A page as the service renders it, made fit for a frame without any permission. */
export function useSitePage<Reply extends { html: string; design?: boolean }>(
  options: SitePageOptions<Reply>,
) {
  const { key, load, failure, enabled, delayMs = 0, openAt } = options
  // An image's name is its digest: what was read once needn't be read at every pause in typing.
  const [images] = useState(() => new Map<string, Blob>())

  const page = useResource(
    key,
    async (signal) => {
      if (delayMs > 0) await pause(delayMs)
      signal.throwIfAborted()
      const reply = await load(signal)
      const read = async (path: string, websiteDesign: boolean) => {
        const image =
          images.get(path) ?? (await ConsoleApi.brandAsset(path, { signal, websiteDesign }))
        images.set(path, image)
        return image
      }
      const trustedDesign = reply.design ?? true
      const built = await buildSitePreview(reply.html, {
        trustedDesign,
        isCurrent: () => !signal.aborted,
        readAsset: (path) => read(path, trustedDesign),
        readPosterAsset: (path) => read(path, true),
      })
      const document = previewDocument(built.html, openAt)
      built.dispose()
      return { reply, document }
    },
    { failure, enabled },
  )

  const [last, setLast] = useState(page.data)
  if (page.data && page.data !== last) setLast(page.data)

  return {
    /** The page of this key. There is none while it is read again, or after that failed. */
    current: page.locked ? undefined : page.data,
    /** The page that came last, for whatever key. */
    last,
    loading: page.reading,
    error: page.error,
    reload: page.reload,
  }
}
