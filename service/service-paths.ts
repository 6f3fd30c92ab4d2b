export const SERVICE_PATHS = /^\/(?:api|uploads|downloads|site)(?:[/?]|$)/u

/** All else is the console's. `destination` is the request's `Sec-Fetch-Dest`. */
export function belongsToService(path: string, destination: unknown): boolean {
  // The console has its own page at /site/ID, which then reads the site from the same address.
  const opensSitePage = /^\/site\/[^/]*$/u.test(path) && destination === 'document'
  return SERVICE_PATHS.test(path) && !opensSitePage
}
