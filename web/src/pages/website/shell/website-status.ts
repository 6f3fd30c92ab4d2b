import { asCount, asFlag, asText, lenient, lenientList } from '../../../contracts/lenient.ts'
import { safeHref } from '../../../domain/web-address.ts'
import { currentOwner } from '../../../session/owner.ts'
import { publicUrl } from '../../../session/share-links.ts'

export const readStatus = lenient({
  exists: asFlag,
  status: asText,
  generatedAt: asText,
  updatedAt: asText,
  domain: (value: unknown) => asText(value).trim(),
  siteUrl: (value: unknown) => asText(value).trim(),
  dnsTarget: asText,
  platformDomainSuffix: asText,
  allowGenerate: (value: unknown) => value !== false,
})
export type WebsiteStatus = ReturnType<typeof readStatus>

export const readCapacity = lenient({
  maxBytes: asCount,
  usedBytes: asCount,
  remainingBytes: asCount,
  overLimit: asFlag,
  sectionBreakdown: lenientList({ label: asText, bytes: asCount }),
  largestSection: asText,
  articleCount: asCount,
  productCount: asCount,
})
export type WebsiteCapacity = ReturnType<typeof readCapacity>

export function isPublished({ exists, status }: WebsiteStatus): boolean {
  return exists || status === 'generated' || status === 'ready'
}

/** Where visitors find the site: a web address, or a path of the service. Empty when nowhere. */
export function liveAddress(domain: string, siteUrl = ''): string {
  const { userId } = currentOwner()
  const path = siteUrl || (userId && `/site/${encodeURIComponent(userId)}`)
  return safeHref(domain ? `https://${domain}` : path)
}

/** The same for somebody on another computer. */
export function addressToCopy(address: string): string {
  return address.startsWith('/') ? publicUrl(address) : address
}
