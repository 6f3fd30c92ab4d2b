import type {
  Citation,
  MonitorResultRow,
  Ownership,
} from '../../../../contracts/monitoring/monitor-records.ts'
import { asObject, textOr } from '../../../../contracts/readers.ts'

/** What an answer gives away of the brand. Reports bring it along; for local runs it is worked out here. */
export type Attribution = Pick<
  MonitorResultRow,
  | 'contactExposed'
  | 'contactHits'
  | 'ownCitationCount'
  | 'thirdPartyCitationCount'
  | 'citationOwnership'
>
export type ContactProfile = ReturnType<typeof contactProfile>

/** Shorter numbers turn up in any text. */
const MIN_PHONE_LENGTH = 7

export function contactProfile(brand: unknown) {
  const field = (name: string) => textOr(asObject(brand)[name], '').trim()
  return {
    brandDomain: field('website') || field('contactWebsite'),
    contactPhone: field('contactPhone'),
    contactWechat: field('contactWechat'),
    contactWebsite: field('contactWebsite'),
    website: field('website'),
  }
}

export function attributeAnswer(
  answer: string,
  citations: readonly Citation[],
  brand: ContactProfile,
): Attribution {
  const contactHits = detectContactHits(answer, brand)
  const citationOwnership = citations.map(({ url }) => classifyCitation(url, brand))
  const count = (ownership: Ownership) =>
    citationOwnership.filter((one) => one === ownership).length
  return {
    contactExposed: contactHits.length > 0,
    contactHits,
    ownCitationCount: count('own'),
    thirdPartyCitationCount: count('third_party'),
    citationOwnership,
  }
}

function detectContactHits(answer: string, brand: ContactProfile): Attribution['contactHits'] {
  const normalized = normalizeContactText(answer)
  const holds = (text: string) =>
    answer.includes(text) || normalized.includes(normalizeContactText(text))
  const { contactPhone, contactWechat, brandDomain } = brand
  const hits = []
  if (phoneVariants(contactPhone).some((form) => form.length >= MIN_PHONE_LENGTH && holds(form))) {
    hits.push({ kind: 'phone', value: contactPhone })
  }
  if (contactWechat && holds(contactWechat)) hits.push({ kind: 'wechat', value: contactWechat })
  for (const host of ownDomains(brand).filter((own) => normalized.includes(own))) {
    hits.push({ kind: host === contactHost(brandDomain) ? 'domain' : 'website', value: host })
  }
  return hits
}

function classifyCitation(url: string, brand: ContactProfile): Ownership {
  const host = contactHost(url)
  const domains = ownDomains(brand)
  if (!host || domains.length === 0) return 'unknown'
  return domains.some((own) => host === own || host.endsWith(`.${own}`)) ? 'own' : 'third_party'
}

function normalizeContactText(text: string): string {
  return text.normalize('NFKC').trim().toLocaleLowerCase('en-US')
}

function phoneVariants(phone: string): string[] {
  const digits = phone.replace(/\D/gu, '')
  const groups = [digits.slice(0, 3), digits.slice(3, 7), digits.slice(7)]
  return [
    phone,
    ...(digits.length >= MIN_PHONE_LENGTH ? [digits] : []),
    ...(digits.length === 11 ? [groups.join('-'), groups.join(' ')] : []),
  ]
}

function ownDomains({ brandDomain, contactWebsite, website }: ContactProfile): string[] {
  return [...new Set([brandDomain, contactWebsite, website].map(contactHost))].filter(Boolean)
}

function contactHost(text: string): string {
  const address = text.trim()
  const hasScheme = /^[a-z][a-z\d+.-]*:/iu.test(address)
  const host = URL.parse(hasScheme ? address : `https://${address}`)?.hostname ?? ''
  return host
    .replace(/\.$/u, '')
    .toLowerCase()
    .replace(/^www\./u, '')
}
