import { desktopBridge } from './bridge.ts'

const DESKTOP_ORIGIN = 'vyr://app'

/**
 * The address of this page for links, keys and display. Inside the host it always begins with
 * `vyr://app`, even where the host had to serve the console from another address.
 */
export function pageAddress(): string {
  return siteOrigin() + location.pathname + location.search + location.hash
}

/** What API and upload addresses begin with. Links for others are made in `share-links.ts`. */
export function siteOrigin(): string {
  return desktopBridge() ? DESKTOP_ORIGIN : location.origin
}
