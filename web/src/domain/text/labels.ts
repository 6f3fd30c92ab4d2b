export type Labels = Readonly<Record<string, string>>

/** A newer peer may report what has no label here; unless told otherwise it shows as it came. */
export function labelOf(labels: Labels, key: string, fallback = key): string {
  // The key comes from outside, and every object also answers to names like "constructor".
  return (Object.hasOwn(labels, key) ? labels[key] : undefined) ?? fallback
}
