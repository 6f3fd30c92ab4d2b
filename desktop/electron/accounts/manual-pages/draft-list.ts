import type { PlatformKey } from '#bridge/platforms.ts'
import { percentDecoded } from '../../core/foreign-data.ts'
import { parseSecureAddress } from '../../core/outside-address.ts'
import { PLATFORM_AUTH_TARGETS } from '../login-rules/platform-targets.ts'
import { PLATFORM_PUBLISH_PAGES } from './page-addresses.ts'

/** Pages that would do something instead of showing the drafts. */
const ACTIONS = /delete|remove|submit|publish|create|edit|logout/iu

/** The platform's list of drafts, if the links lead to exactly one that is safe to open. */
export function selectDraftEntry(
  platform: PlatformKey,
  links: readonly string[],
): string | undefined {
  const [entry, ...others] = new Set(links.filter((link) => isDraftList(platform, link)))
  return others.length === 0 ? entry : undefined
}

function isDraftList(platform: PlatformKey, link: string): boolean {
  const url = parseSecureAddress(link)
  const { backend } = PLATFORM_AUTH_TARGETS[platform]
  const { draftHost, isDraftList: isKnown } = PLATFORM_PUBLISH_PAGES[platform]
  if (!url || ![backend, draftHost].includes(url.hostname)) return false
  const target = percentDecoded(url.pathname + url.search + url.hash)
  // What stays hidden behind a second encoding could be anything.
  if (target === undefined || ACTIONS.test(target) || /%[0-9a-f]{2}/iu.test(target)) return false
  return isKnown?.(url) || /draft/iu.test(target)
}

/** Whether a window still shows the list that it was sent to, with whatever the platform added to it. */
export function isDraftDestination(actual: string, target: string): boolean {
  if (!URL.canParse(actual) || !URL.canParse(target)) return false
  const shown = new URL(actual)
  const wanted = new URL(target)
  const path = ({ pathname }: URL) => pathname.replace(/\/$/u, '')
  return (
    shown.origin === wanted.origin &&
    path(shown) === path(wanted) &&
    (!wanted.hash || shown.hash === wanted.hash) &&
    [...wanted.searchParams.keys()].every(
      (key) => shown.searchParams.get(key) === wanted.searchParams.get(key),
    )
  )
}
