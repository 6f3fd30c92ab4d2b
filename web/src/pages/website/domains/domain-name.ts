import { typedDomain } from '../../../domain/web-address.ts'

/** What the DNS guide makes of a domain as the user typed or pasted it. */
export function describeDomain(typed: string, platformSuffix: string) {
  const domain = typedDomain(typed)
  const labels = domain.split('.')
  const suffix = platformSuffix.toLowerCase()
  return {
    hostRecord: domain === '' ? 'www' : labels.slice(0, -2).join('.') || '@',
    /** As in "brand.com.cn": the host record may then have one label too many. */
    hasLongSuffix: /\.(?:co|com|org|net|gov|ac)\.[a-z]{2}$/u.test(domain),
    isPlatformDomain: suffix !== '' && (domain === suffix || domain.endsWith(`.${suffix}`)),
  }
}
