import type { MonitorResult } from './monitor-records.ts'

/** What a brand says of itself. */
export interface BrandFacts {
  phone: string
  wechat: string
  website: string
}

const CONTACTS = {
  phone: /\d{3,4}-\d{3,4}-?\d{4}/gu,
  wechat: /(?<=微信号?[：:]\s*)[\w-]+/gu,
  website: /(?:https?:\/\/)?www\.[\w.-]+\w/gu,
} as const

/** Holds each answer against what the brand declares. It compares texts and judges nothing else. */
export function checkFacts(
  results: readonly MonitorResult[],
  brandName: string,
  facts: BrandFacts,
) {
  const observations = results
    .filter(({ error }) => error === '')
    .map((result) => ({
      observationId: result.id,
      questionId: result.questionId,
      engine: result.engine,
      contacts: (['phone', 'wechat', 'website'] as const).map((kind) =>
        checkContact(kind, result.answer, facts[kind]),
      ),
      brandName: checkName(result.answer, brandName),
      citations: checkCitations(result, facts),
    }))
  const count = (test: (one: (typeof observations)[number]) => boolean) =>
    observations.filter(test).length
  return {
    factCheckVersion: 3,
    observations,
    summary: {
      checkedCount: observations.length,
      contactMismatchCount: count(({ contacts }) =>
        contacts.some(({ verdict }) => verdict === 'mismatch'),
      ),
      brandVariantCount: count((one) => one.brandName.verdict === 'variant'),
      unattributedCount: count(({ citations }) => citations.verdict === 'unattributed'),
    },
  }
}

function checkContact(kind: keyof typeof CONTACTS, answer: string, declaredValue: string) {
  const foundValues = [...new Set(answer.match(CONTACTS[kind]))]
  const [first = ''] = foundValues
  const contact = { kind, declaredValue, foundValues, snippet: around(answer, first) }
  if (foundValues.length === 0) return { ...contact, verdict: 'not-mentioned' }
  if (!declaredValue) return { ...contact, verdict: 'not-declared' }
  if (!foundValues.includes(declaredValue)) {
    return { ...contact, verdict: 'mismatch', reason: 'different-value' }
  }
  return foundValues.length === 1
    ? { ...contact, verdict: 'match' }
    : { ...contact, verdict: 'mismatch', reason: 'additional-value' }
}

/** A name that begins like the brand's and is as long, but isn't it, is probably a slip. */
function checkName(answer: string, declaredName: string) {
  const opening = declaredName.slice(0, 2)
  const [, ...rests] = answer.split(opening)
  const names = rests.map((rest) => opening + rest.slice(0, declaredName.length - opening.length))
  const variants = [...new Set(names)]
    .filter((name) => name !== declaredName)
    .map((value) => ({ value, snippet: around(answer, value) }))
  const verdict = variants.length > 0 ? 'variant' : names.length > 0 ? 'match' : 'not-mentioned'
  return { verdict, declaredName, variants }
}

function checkCitations(result: MonitorResult, { website }: BrandFacts) {
  const { ownCitationCount: ownCount, thirdPartyCitationCount: thirdPartyCount } = result
  const counts = { ownCount, thirdPartyCount, unknownCount: 0 }
  if (!website) return { ...counts, verdict: 'not-declared' }
  if (result.citations.length === 0) return { ...counts, verdict: 'no-citations' }
  return { ...counts, verdict: ownCount > 0 ? 'own-cited' : 'third-party-only' }
}

function around(answer: string, value: string): string {
  const start = value === '' ? -1 : answer.indexOf(value)
  return start < 0 ? '' : answer.slice(Math.max(0, start - 20), start + value.length + 20)
}
