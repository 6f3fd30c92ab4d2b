import type { ProtocolSession } from '../chromium/browser.ts'
import type { HeaderRecord } from '../net/headers.ts'
import { versions } from '../versions.ts'

/** Who pages and requests of a session say they are. */
export interface Identity {
  userAgent: string
  /** In the order of preference, as in "zh-CN,zh". */
  languages: string
}

/** Must reach a page before its first document. */
export async function applyIdentity(page: ProtocolSession, identity: Identity): Promise<void> {
  const major = versions.chrome.split('.')[0] ?? ''
  const brands = (chromium: string, other: string) => [
    { brand: 'Chromium', version: chromium },
    { brand: 'Not?A_Brand', version: other },
  ]
  await page.send('Emulation.setUserAgentOverride', {
    userAgent: identity.userAgent,
    acceptLanguage: identity.languages,
    // Without these a page with another agent would have no client hints at all.
    userAgentMetadata: {
      brands: brands(major, '99'),
      fullVersionList: brands(versions.chrome, '99.0.0.0'),
      platform: 'Linux',
      platformVersion: '',
      architecture: 'x86',
      bitness: '64',
      model: '',
      mobile: false,
    },
  })
}

export function identityHeaders({ userAgent, languages }: Identity): HeaderRecord {
  const preferences = languages
    .split(',')
    .map((language, index) =>
      index === 0 ? language : `${language};q=${Math.max(0.1, 1 - index / 10)}`,
    )
  return {
    'User-Agent': userAgent,
    'Accept-Encoding': 'gzip, deflate, br',
    'Accept-Language': preferences.join(','),
  }
}
