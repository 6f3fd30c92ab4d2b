/** How many web users a partner may have; 0 sets no limit. Forms give it as text. */
export function parseUserQuota(value: unknown): number {
  const quota = Number.parseInt(String(value), 10)
  return quota > 0 ? quota : 0
}
