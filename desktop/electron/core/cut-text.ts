/** At most so many UTF-16 units, and never half an emoji: no page would show what was typed. */
export function cutText(text: string, limit: number): string {
  return text.length > limit ? text.slice(0, limit).replace(/[\uD800-\uDBFF]$/u, '') : text
}
