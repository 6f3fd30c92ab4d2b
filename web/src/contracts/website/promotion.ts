import { isRecord } from '#bridge/shapes.ts'
import { asCount, asFlag, asText, lenient, lenientList, lenientPart } from '../lenient.ts'
import { nameList, numberOr, readId } from '../readers.ts'

const asFigure = (value: unknown) => numberOr(value, undefined)
const asState = (value: unknown) => (value === 'pass' || value === 'fail' ? value : 'unknown')

const readReport = lenientPart({
  reachability: lenient({ state: asState, reason: asText, httpStatus: asCount }),
  robots: lenient({ state: asState, blocked: nameList }),
  sitemap: lenient({ state: asState }),
  llms: lenient({ state: asState }),
  content: lenient({ state: asState, textChars: asFigure, threshold: asCount }),
  jsonLd: lenient({ state: asState, count: asFigure }),
})
export type ReadabilityReport = NonNullable<ReturnType<typeof readReport>>

const RECEIPT = {
  kind: asText,
  status: asText,
  message: asText,
  /** The settings or the website have changed since. */
  stale: asFlag,
  createdAt: asText,
  completedAt: asText,
  urlCount: asCount,
  acceptedCount: asFigure,
  sitemapOk: asFlag,
  robotsOk: asFlag,
  readability: readReport,
  checkedAt: asText,
}
export const readPromotionReceipt = lenient(RECEIPT)
export type PromotionReceipt = ReturnType<typeof readPromotionReceipt>

/** `found` speaks of a save of the settings, `result` of an action. */
export const readPromotionLookup = lenient({ found: asFlag, result: lenientPart(RECEIPT) })

export const readPromotionStatus = lenient({
  version: readId,
  domain: asText,
  domainRequired: asFlag,
  siteUrl: asText,
  sitemapUrl: asText,
  robotsUrl: asText,
  urlCount: asCount,
  baiduPushedCount: asCount,
  baiduNewUrlCount: asFigure,
  hasBaiduToken: asFlag,
  baiduSite: asText,
  indexNowKey: asText,
  verificationFiles: wholeRows({ fileName: asText, content: asText }),
  verificationMetaTags: nameList,
  dnsTxtRecords: wholeRows({ host: asText, value: asText, note: asText }),
  lastCheck: lenientPart(RECEIPT),
  lastBaiduPush: lenientPart(RECEIPT),
  lastIndexNowPush: lenientPart(RECEIPT),
  lastReadability: lenientPart(RECEIPT),
  guides: lenientList({ key: asText, name: asText, target: asText, url: asText, steps: nameList }),
})
export type PromotionStatus = ReturnType<typeof readPromotionStatus>

/** Rows that go back with a save keep the members that the console doesn't know. */
function wholeRows<R extends Record<string, typeof asText>>(readers: R) {
  const read = lenient(readers)
  return (value: unknown): ReturnType<typeof read>[] =>
    Array.isArray(value) ? value.filter(isRecord).map((row) => ({ ...row, ...read(row) })) : []
}
