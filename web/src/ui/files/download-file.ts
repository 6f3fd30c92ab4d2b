/** The browser reads the address after the click has returned. */
const RELEASE_AFTER_MS = 1000

/** Offers something that the page has made or fetched as a file to save. */
export function downloadFile(name: string, content: Blob): void {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(content)
  link.download = name
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), RELEASE_AFTER_MS)
}
