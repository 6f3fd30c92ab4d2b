/** The first so many UTF-16 units, as fields and platforms count, but never half an emoji. */
export function cutText(text: string, units: number): string {
  return text.slice(0, units).replace(/[\ud800-\udbff]$/u, '')
}
