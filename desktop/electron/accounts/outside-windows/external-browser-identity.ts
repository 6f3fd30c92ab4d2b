/** Who outside sites think they talk to: a plain desktop browser, in every place where they can look. */

interface BrandVersion {
  brand: string
  version: string
}

/** Client hints in the shape of the browser's developer-tools protocol. */
export interface UserAgentMetadata {
  brands: BrandVersion[]
  fullVersionList: BrandVersion[]
  fullVersion: string
  platform: string
  platformVersion: string
  architecture: string
  model: string
  mobile: boolean
  bitness: string
  wow64: boolean
}

/**
 * The user agent without the runtime's token and without the client's own one, which the runtime puts
 * right before the browser's.
 */
export function externalBrowserUserAgent(userAgent: string | undefined): string {
  return (userAgent ?? '')
    .replaceAll(/ Electron\/[^ ]*/gu, '')
    .replace(/(?<=\)) [^ ()]+\/[^ ()]+(?= Chrome\/)/u, '')
}

export function chromeUserAgentMetadata(userAgent: string): UserAgentMetadata {
  const major = /Chrome\/(\d+)/u.exec(userAgent)?.[1] ?? '0'
  const full = /Chrome\/([\d.]+)/u.exec(userAgent)?.[1] ?? `${major}.0.0.0`
  const system = operatingSystem(userAgent)
  const brands = (chrome: string, other: string): BrandVersion[] => [
    { brand: 'Chromium', version: chrome },
    { brand: 'Google Chrome', version: chrome },
    { brand: 'Not?A_Brand', version: other },
  ]
  return {
    brands: brands(major, '99'),
    fullVersionList: brands(full, '99.0.0.0'),
    fullVersion: full,
    platform: system,
    platformVersion: system === 'Linux' ? '6.5.0' : '15.0.0',
    architecture: 'x86',
    model: '',
    mobile: false,
    bitness: '64',
    wow64: false,
  }
}

const NAVIGATOR_PLATFORMS = { Windows: 'Win32', macOS: 'MacIntel', Linux: 'Linux x86_64' }

/** What page scripts read as `navigator.platform`. */
export function clientHintPlatform(userAgent: string): string {
  return NAVIGATOR_PLATFORMS[operatingSystem(userAgent)]
}

function operatingSystem(userAgent: string): keyof typeof NAVIGATOR_PLATFORMS {
  if (userAgent.includes('Windows')) return 'Windows'
  return /Macintosh|Mac OS/u.test(userAgent) ? 'macOS' : 'Linux'
}

function formatBrandList(list: readonly BrandVersion[]): string {
  return list.map(({ brand, version }) => `"${brand}";v="${version}"`).join(', ')
}

/** Replaces whatever the headers of a request tell about the browser. */
export function rewriteExternalRequestHeaders(
  headers: Readonly<Record<string, string>>,
  userAgent?: string,
): Record<string, string> {
  const entries = Object.entries(headers)
  const own = entries.find(([name]) => name.toLowerCase() === 'user-agent')?.[1]
  const plain = externalBrowserUserAgent(userAgent || own)
  const rest = Object.fromEntries(
    entries.filter(([name]) => !/^(?:user-agent$|sec-ch-ua)/iu.test(name)),
  )
  return plain ? { ...rest, ...identityHeaders(plain) } : rest
}

function identityHeaders(userAgent: string): Record<string, string> {
  const metadata = chromeUserAgentMetadata(userAgent)
  return {
    'User-Agent': userAgent,
    'Sec-CH-UA': formatBrandList(metadata.brands),
    'Sec-CH-UA-Full-Version-List': formatBrandList(metadata.fullVersionList),
    'Sec-CH-UA-Mobile': '?0',
    'Sec-CH-UA-Platform': `"${metadata.platform}"`,
    'Sec-CH-UA-Platform-Version': `"${metadata.platformVersion}"`,
    'Sec-CH-UA-Arch': `"${metadata.architecture}"`,
    'Sec-CH-UA-Bitness': `"${metadata.bitness}"`,
    'Sec-CH-UA-Model': `"${metadata.model}"`,
    'Sec-CH-UA-Full-Version': `"${metadata.fullVersion}"`,
    'Sec-CH-UA-WoW64': '?0',
  }
}
