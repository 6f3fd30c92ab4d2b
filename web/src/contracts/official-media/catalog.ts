/*
 * Turns catalogue replies into media for users and for admins, and throws on a member that doesn't
 * fit instead of replacing it. The admin parser runs the user's parser on the same value and adds
 * purchase price and markup, so a rule changed there holds for both. Both kinds of page go through
 * `parsePage`, which reads the rows before the paging because the paging is checked against them.
 */
import { ensure, isBoolean, requireObject } from '../readers.ts'
import {
  isSameMoney,
  MEDIA_INVALID,
  readCount,
  readKey,
  readList,
  readMoney,
  readName,
  readPaging,
  readText,
  readTime,
} from './fields.ts'
import { checkMediaCategory, PLACEMENT_LABELS } from './labels.ts'
import { parseMediaProfile, parseMediaVerification } from './media-profile.ts'

/** One medium of the catalogue; `amount` is what the user pays. */
export type MediaResource = ReturnType<typeof parseMediaResource>
/** The same with what the platform pays, and what it adds. */
export type AdminMediaResource = ReturnType<typeof parseAdminMediaResource>
export type MediaCatalogPage = ReturnType<typeof parseMediaCatalogPage>

const BAD_PRICES = '媒体后台版位价格无法确认'

/**
 * Builds the result from named members only, so whatever else the reply holds, purchase prices
 * included, is left behind.
 */
export function parseMediaResource(value: unknown) {
  const medium = requireObject(value, MEDIA_INVALID)
  const { enabled, verification } = medium
  const amount = readMoney(medium.amount)
  // The price comes as text and as number, and both must give the same cents: '12.50' agrees with
  // 12.5 but not with 12.51.
  ensure(isBoolean(enabled) && isSameMoney(medium.cost, amount), '媒体报价字段不一致')
  return {
    verification: verification === undefined ? undefined : parseMediaVerification(verification),
    id: readName(medium.id),
    category: checkMediaCategory(medium.category),
    name: readName(medium.name, 200),
    platform: readText(medium.platform, 100),
    area: readText(medium.area, 100),
    amount,
    enabled,
    version: readCount(medium.version, 1),
    remark: readText(medium.remark, 1000),
    caseLink: readText(medium.caseLink, 2048),
    entranceLink: readText(medium.entranceLink, 2048),
    profile: parseMediaProfile(medium.profile),
    createdAt: readTime(medium.createdAt),
    updatedAt: readTime(medium.updatedAt),
  }
}

/**
 * Purchase price and markup may be zero, unlike the amount. Without `placementPrices` the list is
 * empty; at most 7 fit, as many as there are placement keys.
 */
export function parseAdminMediaResource(value: unknown) {
  const { purchase, markup, placementPrices = [] } = requireObject(value, MEDIA_INVALID)
  return {
    ...parseMediaResource(value),
    purchase: readMoney(purchase, true),
    markup: readMoney(markup, true),
    placementPrices: readList(placementPrices, BAD_PRICES, 7).map(parsePlacementPrice),
  }
}

export function parseMediaCatalogPage(reply: unknown) {
  return parsePage(reply, parseMediaResource)
}

export function parseAdminCatalogPage(reply: unknown) {
  return parsePage(reply, parseAdminMediaResource)
}

/**
 * `Medium` follows from the parser handed in, so the admin page keeps the extra prices in its
 * type.
 */
function parsePage<Medium extends MediaResource>(
  reply: unknown,
  parseMedium: (value: unknown) => Medium,
) {
  const page = requireObject(reply, MEDIA_INVALID)
  const { media: listed, mode, enabled, category } = page
  ensure(Array.isArray(listed) && mode === 'manual' && isBoolean(enabled), '媒体目录响应无法确认')
  const media = listed.map((medium) => parseMedium(medium))
  // `all` stands for no filter and isn't a category, so it has to be let through before the
  // category check, which would refuse it.
  return {
    ...readPaging(page, media, '媒体目录分页响应无法确认'),
    category: category === 'all' ? ('all' as const) : checkMediaCategory(category),
    media,
    /** Whether new placements are taken at all. */
    enabled,
  }
}

/**
 * The key must be a known one, but the label is taken from the reply and not from
 * `PLACEMENT_LABELS`.
 */
function parsePlacementPrice(value: unknown) {
  const price = requireObject(value, MEDIA_INVALID)
  return {
    key: readKey(price.key, PLACEMENT_LABELS, BAD_PRICES),
    label: readName(price.label, 40),
    purchase: readMoney(price.purchase, true),
    markup: readMoney(price.markup, true),
    amount: readMoney(price.amount),
  }
}
