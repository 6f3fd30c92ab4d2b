import { isRecord } from '#bridge/shapes.ts'
import { OWNED_IMAGE } from '../../domain/web-address.ts'

/** The title, logo, name and short mark under which the console presents itself. */
export interface PlatformBrand {
  /** Title of the document. */
  title: string
  logoUrl: string
  name: string
  /** Stands before "监控" in the menu and in page titles. */
  brandMark: string
  /** The sign-in domain of the agent whose brand this is. */
  loginDomain: string
  /** Where sign-in domains should point to. */
  dnsTarget: string
  /** "default" for the built-in brand, "agent" for an agent's own. */
  source: string
  version: string
  updatedAt: string
}

const DEFAULT_LOGO = '/platform-logo.jpg'

export const DEFAULT_PLATFORM_BRAND: PlatformBrand = {
  title: 'VYR 内容优化管理平台',
  logoUrl: DEFAULT_LOGO,
  name: 'VYR系统',
  brandMark: 'VYR',
  loginDomain: '',
  dnsTarget: '',
  source: 'default',
  version: '0',
  updatedAt: '',
}

/** The text when it names an uploaded brand image, else "". */
export function brandUploadPath(text: string): string {
  return OWNED_IMAGE.test(text) ? text : ''
}

/**
 * A brand that can be shown as it is: what is empty comes from the default brand, and the logo is
 * never an outside address. A record that isn't a brand gives the default brand as a whole.
 */
export function normalizePlatformBrand(record: unknown): PlatformBrand {
  if (!isPlatformBrand(record)) return DEFAULT_PLATFORM_BRAND
  const { title, logoUrl, name, brandMark } = DEFAULT_PLATFORM_BRAND
  return {
    ...DEFAULT_PLATFORM_BRAND,
    ...record,
    title: record.title || title,
    logoUrl: record.logoUrl || logoUrl,
    name: record.name || name,
    brandMark: record.brandMark || brandMark,
  }
}

function isPlatformBrand(
  record: unknown,
): record is Pick<PlatformBrand, 'title' | 'logoUrl' | 'name' | 'brandMark'> {
  if (!isRecord(record)) return false
  const { title, logoUrl, name, brandMark } = record
  return (
    typeof logoUrl === 'string' &&
    (logoUrl === '' || logoUrl === DEFAULT_LOGO || brandUploadPath(logoUrl) !== '') &&
    [title, name, brandMark].every((text) => typeof text === 'string')
  )
}
