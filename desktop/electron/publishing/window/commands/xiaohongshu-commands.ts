/** What the window itself must know of Xiaohongshu's commands, because no pack may change it. */

const WITHOUT_INPUT = new Set([
  'layout-read',
  'final-form-read',
  'final-form-guard-install',
  'final-form-guard-status',
  'final-form-guard-revoke',
  'final-form-guard-intent',
])

const MAX_PREVIEWS = 20

export function isSourcePreview(name: string): boolean {
  return name === 'source-previews-begin' || name === 'source-previews-state'
}

/** As much of an input as an isolated command may see; undefined for one that it can't be given. */
export function isolatedInput(name: string, input: object): Record<string, unknown> | undefined {
  if (WITHOUT_INPUT.has(name)) return {}
  if (!isSourcePreview(name)) return { ...input }
  const bindingId = ownValue(input, 'bindingId')
  if (!isText(bindingId)) return undefined
  if (name === 'source-previews-state') return { bindingId }

  const title = ownValue(input, 'title')
  const text = ownValue(input, 'text')
  const imageKeys = readImageKeys(ownValue(input, 'imageKeys'))
  const previewExactCanonical = ownValue(input, 'previewExactCanonical')
  const canonicalIsValid =
    typeof previewExactCanonical === 'boolean' || !Object.hasOwn(input, 'previewExactCanonical')
  if (!isText(title) || !isText(text) || !imageKeys || !canonicalIsValid) return undefined
  return { bindingId, title, text, imageKeys, previewExactCanonical }
}

function readImageKeys(list: unknown): string[] | undefined {
  if (!Array.isArray(list) || list.length === 0 || list.length > MAX_PREVIEWS) return undefined
  const keys = Array.from({ length: list.length }, (_key, index) => ownValue(list, String(index)))
  return keys.every(isText) ? keys : undefined
}

/** Never runs a getter, which could answer one thing to the check and another to the page. */
function ownValue(holder: object, name: string): unknown {
  return Object.getOwnPropertyDescriptor(holder, name)?.value
}

function isText(value: unknown): value is string {
  return typeof value === 'string'
}
