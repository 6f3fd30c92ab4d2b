/** Whether an address is one that anybody could open: on the web, and without a login in it. */
export function isPublicLink(address: unknown): address is string {
  if (typeof address !== 'string' || !URL.canParse(address)) return false
  const { protocol, username, password } = new URL(address)
  return ['http:', 'https:'].includes(protocol) && !username && !password
}
