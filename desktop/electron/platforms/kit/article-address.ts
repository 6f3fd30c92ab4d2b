/** Rules for the addresses of posts. They need only `URL`, so page code may use them too. */

const SECRET_NAME = /token|cookie|secret|password|auth|session/iu

/** The parsed address if it is fit to name a post: https, no login, no port, no secret in its query. */
export function publicAddress(address: unknown, base?: string): URL | undefined {
  if (typeof address !== 'string' || !URL.canParse(address, base)) return undefined
  const url = new URL(address, base)
  const plain = url.protocol === 'https:' && !url.username && !url.password && !url.port
  return plain && ![...url.searchParams.keys()].some((name) => SECRET_NAME.test(name))
    ? url
    : undefined
}

/** Gives every address of one post the same text, and null to any other address. */
export type CanonicalAddress = (address: string) => string | null
