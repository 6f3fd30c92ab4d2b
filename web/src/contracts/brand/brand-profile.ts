import { asObject, ensure, textOr } from '../readers.ts'

/** In the order in which a save lists them. */
const BRAND_PROFILE_KEYS = [
  'brandName',
  'companyName',
  'industry',
  'description',
  'contactPhone',
  'contactWebsite',
  'contactWechat',
  'contactAddress',
  'logoUrl',
  'wechatQrCodeUrl',
  'targetCustomers',
  'competitors',
] as const

/** Who a brand is and how it can be reached. */
export type BrandProfile = Record<(typeof BRAND_PROFILE_KEYS)[number], string>

/** What is missing or no text reads as empty. */
export function brandFormValues(reply: unknown): BrandProfile {
  const record = asObject(reply)
  const values = BRAND_PROFILE_KEYS.map((key) => [key, textOr(record[key], '')])
  return Object.fromEntries(values) as BrandProfile
}

export function parseBrandProfile(reply: unknown, userId: string): BrandProfile {
  ensure(asObject(reply).userId === userId, '品牌配置账号不匹配，请重新登录')
  return brandFormValues(reply)
}

export function changedBrandFields(
  saved: BrandProfile,
  values: BrandProfile,
): Partial<BrandProfile> {
  const changed = BRAND_PROFILE_KEYS.filter((key) => values[key] !== saved[key])
  return Object.fromEntries(changed.map((key) => [key, values[key]]))
}
