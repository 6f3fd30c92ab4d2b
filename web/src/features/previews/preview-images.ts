import { isImageType } from '../../api/stored-images.ts'
import { parseWebAddress } from '../../domain/web-address.ts'

/**
 * Sandboxed previews can't reach the console's own address while the host serves it, so the images
 * that the service keeps are written into their documents.
 */

export async function imageDataUrl(
  image: Blob,
  maxBytes: number,
  refusal: string,
): Promise<string> {
  if (!isImageType(image.type) || image.size === 0 || image.size > maxBytes) {
    throw new Error(refusal)
  }
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.addEventListener('load', () => resolve(String(reader.result)))
    reader.addEventListener('error', () => reject(new Error(refusal)))
    reader.readAsDataURL(image)
  })
}

/** The origin from which a sandboxed document can load files; empty when it can't. */
export function safeHttpOrigin(address: string): string {
  const url = parseWebAddress(address)
  return url && url.username === '' && url.password === '' ? url.origin : ''
}

/** Parses HTML without running or loading anything of it. */
export function parseInertHtml(html: string): Document {
  return new DOMParser().parseFromString(html, 'text/html')
}
