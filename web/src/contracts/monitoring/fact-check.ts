/*
 * Validates a fact check as a whole, then rebuilds it in a fixed form. The tests built from the
 * constants below decide whether a value is accepted; the read functions run only after that, and
 * so deal just with the loosely tested members, the order of contacts and the rounding of counts.
 * `observationsById` and `factCheckFlags` work on the parsed result.
 */
import { oneOf } from '#bridge/shapes.ts'
import {
  isNumber,
  listOf,
  nameList,
  optional,
  recordOf,
  text,
  textOr,
  type Shape,
  type Test,
} from '../readers.ts'

/**
 * This one list sets which kinds are valid, how many contacts are asked for and the order in which
 * they are returned. A kind added here makes every check without it come out as null.
 */
const CONTACT_KINDS = ['phone', 'wechat', 'website'] as const

/**
 * For members whose absence or wrong type must not reject the check. The read functions later put
 * an empty value in their place or leave them out.
 */
const anything: Test<unknown> = (_value): _value is unknown => true
/**
 * Fractions pass here and are rounded down on reading, so 2.7 becomes 2; a negative count rejects
 * the check.
 */
const isCount: Test<number> = (value): value is number => isNumber(value) && value >= 0

const CONTACT = {
  kind: oneOf(CONTACT_KINDS),
  verdict: oneOf(['match', 'mismatch', 'not-declared', 'not-mentioned']),
  declaredValue: anything,
  foundValues: anything,
  snippet: anything,
  reason: anything,
}

/**
 * The length alone isn't enough: three phone contacts would pass `listOf`, and fail here because
 * no contact is of kind wechat.
 */
const isContactList: Test<Shape<typeof CONTACT>[]> = (value): value is Shape<typeof CONTACT>[] =>
  listOf(recordOf(CONTACT), CONTACT_KINDS.length)(value) &&
  CONTACT_KINDS.every((kind) => value.some((contact) => contact.kind === kind))

/**
 * `variants` may be missing and is then read as an empty list, but a variant with an empty value
 * fails the test and with it the whole check.
 */
const BRAND_NAME = {
  verdict: oneOf(['match', 'variant', 'not-mentioned']),
  declaredName: anything,
  variants: optional(listOf(recordOf({ value: text(1), snippet: anything }))),
}

const CITATIONS = {
  verdict: oneOf(['own-cited', 'third-party-only', 'unattributed', 'no-citations', 'not-declared']),
  ownCount: isCount,
  thirdPartyCount: isCount,
  unknownCount: isCount,
}

const OBSERVATION = {
  observationId: text(1),
  questionId: text(1),
  engine: text(1),
  contacts: isContactList,
  brandName: recordOf(BRAND_NAME),
  citations: recordOf(CITATIONS),
}

const SUMMARY = {
  checkedCount: isCount,
  contactMismatchCount: isCount,
  brandVariantCount: isCount,
  unattributedCount: isCount,
}

/**
 * Only version 3 is understood; with any other the check is treated as absent.
 */
const isFactCheck = recordOf({
  factCheckVersion: oneOf([3]),
  observations: listOf(recordOf(OBSERVATION)),
  summary: recordOf(SUMMARY),
})

/** What the engines' answers say about a brand, held against what the brand declares. */
export interface EvaluationFactCheck {
  factCheckVersion: 3
  observations: FactObservation[]
  summary: Shape<typeof SUMMARY>
}

/** The facts of one answer. */
export interface FactObservation {
  /** Also the identifier of the answer in the report. */
  observationId: string
  questionId: string
  engine: string
  /** One of each kind, in the order of `CONTACT_KINDS`. */
  contacts: ContactFact[]
  brandName: {
    verdict: Shape<typeof BRAND_NAME>['verdict']
    declaredName: string
    variants: { value: string; snippet: string }[]
  }
  citations: Shape<typeof CITATIONS>
}

export interface ContactFact {
  kind: (typeof CONTACT_KINDS)[number]
  verdict: Shape<typeof CONTACT>['verdict']
  declaredValue: string
  foundValues: string[]
  snippet: string
  /** Only a mismatch has one. */
  reason?: 'different-value' | 'additional-value'
}

/** A malformed check is none: half of it could clear a brand that it was meant to warn. */
export function parseFactCheck(value: unknown): EvaluationFactCheck | null {
  if (!isFactCheck(value)) return null
  // From here on the types are proven by the test above. The result is built member by member, so
  // members not named here don't get through.
  const { observations, summary } = value
  return {
    factCheckVersion: 3,
    observations: observations.map(readObservation),
    summary: {
      checkedCount: Math.floor(summary.checkedCount),
      contactMismatchCount: Math.floor(summary.contactMismatchCount),
      brandVariantCount: Math.floor(summary.brandVariantCount),
      unattributedCount: Math.floor(summary.unattributedCount),
    },
  }
}

function readObservation(observation: Shape<typeof OBSERVATION>): FactObservation {
  const { observationId, questionId, engine, contacts, brandName, citations } = observation
  // Going through the kinds, not the contacts, sets the order: website, wechat, phone comes out as
  // phone, wechat, website.
  const inOrder = CONTACT_KINDS.flatMap((kind) => contacts.filter((one) => one.kind === kind))
  return {
    observationId,
    questionId,
    engine,
    contacts: inOrder.map(readContact),
    brandName: {
      verdict: brandName.verdict,
      declaredName: textOr(brandName.declaredName, ''),
      variants: (brandName.variants ?? []).map((variant) => ({
        value: variant.value,
        snippet: textOr(variant.snippet, ''),
      })),
    },
    citations: {
      verdict: citations.verdict,
      ownCount: Math.floor(citations.ownCount),
      thirdPartyCount: Math.floor(citations.thirdPartyCount),
      unknownCount: Math.floor(citations.unknownCount),
    },
  }
}

const isMismatchReason = oneOf(['different-value', 'additional-value'])

/**
 * A reason is kept only if the verdict is a mismatch and the word is a known one. Otherwise the
 * member is absent, not undefined, and the contact itself stays.
 */
function readContact(contact: Shape<typeof CONTACT>): ContactFact {
  const { kind, verdict, reason } = contact
  return {
    kind,
    verdict,
    declaredValue: textOr(contact.declaredValue, ''),
    foundValues: nameList(contact.foundValues),
    snippet: textOr(contact.snippet, ''),
    ...(verdict === 'mismatch' && isMismatchReason(reason) ? { reason } : {}),
  }
}

export function observationsById(
  factCheck: EvaluationFactCheck | null,
): Map<string, FactObservation> {
  // Without a check the map gets undefined and is empty, so callers need no null test. If two
  // observations share an identifier, the later one is found.
  return new Map(factCheck?.observations.map((one) => [one.observationId, one]))
}

export type FactCheckFlag = 'contact-mismatch' | 'brand-variant' | 'citations-unattributed'

/** What the user should look into, the gravest first. */
export function factCheckFlags(observation: FactObservation): FactCheckFlag[] {
  // The flags are independent, and the order of the pushes is the order of gravity. Several
  // mismatched contacts still give one flag.
  const flags: FactCheckFlag[] = []
  if (observation.contacts.some(({ verdict }) => verdict === 'mismatch')) {
    flags.push('contact-mismatch')
  }
  if (observation.brandName.verdict === 'variant') flags.push('brand-variant')
  // Other citation verdicts, such as 'third-party-only', raise no flag.
  if (observation.citations.verdict === 'unattributed') flags.push('citations-unattributed')
  return flags
}
