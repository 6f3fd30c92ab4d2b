import { deadline, sleep } from '../../core/timers.ts'
import { createPublishingWindow } from '../../publishing/window/publishing-window.ts'
import type {
  PublishingWindow,
  PublishingWindowDefinition,
  PublishingWindowOptions,
} from '../../publishing/window/window-contract.ts'
import type { CanonicalAddress } from './article-address.ts'
import type { PublicCheck } from './common-commands.ts'

export interface ProbeOptions extends Pick<
  PublishingWindowOptions,
  'cookies' | 'pageScripts' | 'signal'
> {
  /** What the page's `public` compares. */
  spec: object
  openWindow?: typeof createPublishingWindow
  timeoutMs?: number
  pollMs?: number
}

/** What a probe's window needs of a platform. */
export type ProbedPlatform = Pick<
  PublishingWindowDefinition,
  'platformKey' | 'name' | 'errorPrefix' | 'commandFunction' | 'commands' | 'commandHosts'
> & { canonical: CanonicalAddress }

/**
 * Whether a known public address shows the article yet, read in a hidden window that can go nowhere
 * else. A page that can't be read is no failure: nobody publishes again because of it.
 */
export async function probePublicPage(
  { canonical, ...platform }: ProbedPlatform,
  url: string,
  options: ProbeOptions,
): Promise<PublicCheck | null> {
  const { spec, cookies, timeoutMs = 15_000, pollMs = 350 } = options
  // The task's gates belong to its own window, and refuse every command once its run has ended.
  const pageScripts = options.pageScripts && { ...options.pageScripts, runtimeContext: undefined }
  const target = canonical(url)
  if (target === null) return null
  const signal = deadline(timeoutMs, options.signal)
  let browser: PublishingWindow | undefined
  try {
    browser = await (options.openWindow ?? createPublishingWindow)(
      { cookies, pageScripts, signal, show: false, unattended: true },
      {
        ...platform,
        loadTimeoutMs: timeoutMs,
        gateNavigation: () => true,
        beforeNavigate: (address) => canonical(address) === target,
      },
    )
    await browser.load(target)
    // A public page may render its article after it has loaded.
    while (browser.url() === target) {
      const answer = await browser.command('public', spec)
      signal.throwIfAborted()
      if (browser.url() !== target) break
      if (answer.matches === true && answer.url === target) return { ...answer, matches: true }
      await sleep(pollMs, signal)
    }
    return null
  } catch {
    options.signal?.throwIfAborted()
    return null
  } finally {
    await browser?.dispose().catch(() => {})
  }
}
