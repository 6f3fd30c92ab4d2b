/**
 * The form in which every title and text is compared between a task and a platform's page: editors
 * rearrange white space at will and scatter zero-width characters.
 */
export function normalizePublishingText(value: unknown): string {
  return String(value)
    .normalize('NFC')
    .replaceAll(/[\s\u200B-\u200D]+/gu, '')
}

export function hasControlCharacters(text: string): boolean {
  // oxlint-disable-next-line no-control-regex
  return /[\u0000-\u001F\u007F]/u.test(text)
}
