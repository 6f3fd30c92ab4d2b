import type { ContactFact, FactObservation } from '../../../contracts/monitoring/fact-check.ts'

interface FactCheckLine {
  text: string
  /** The user should look into it. */
  isProblem: boolean
}

const CONTACT_CHECK_LABELS = { phone: '电话', wechat: '微信', website: '官网网址' }

const CONTACT_VERDICTS = {
  match: '与声明一致',
  'not-mentioned': '答案未提及',
  'not-declared': '品牌设置未声明，无法比对',
}

/** The service's verdicts on one answer, in words. */
export function factCheckLines({
  contacts,
  brandName,
  citations,
}: FactObservation): FactCheckLine[] {
  return [
    ...contacts.map((contact) => ({
      text: `${CONTACT_CHECK_LABELS[contact.kind]}：${contactVerdict(contact)}`,
      isProblem: contact.verdict === 'mismatch',
    })),
    { text: brandNameLine(brandName), isProblem: brandName.verdict === 'variant' },
    { text: citationLine(citations), isProblem: citations.verdict === 'unattributed' },
  ]
}

/** The places in the answer that were found at odds with what the brand declares. */
export function factCheckSnippets({ contacts, brandName }: FactObservation): string[] {
  const mismatches = contacts.filter(({ verdict }) => verdict === 'mismatch')
  return [...mismatches, ...brandName.variants].map(({ snippet }) => snippet).filter(Boolean)
}

function contactVerdict({ verdict, reason, foundValues, declaredValue }: ContactFact): string {
  if (verdict !== 'mismatch') return CONTACT_VERDICTS[verdict]
  const found = foundValues.join('、')
  return reason === 'additional-value'
    ? `除声明值外还出现了其他值（${found}）`
    : `与声明不一致（答案中为 ${found}，声明为 ${declaredValue}）`
}

function brandNameLine({ verdict, variants, declaredName }: FactObservation['brandName']): string {
  if (verdict !== 'variant') return `品牌名：${CONTACT_VERDICTS[verdict]}`
  const found = variants.map(({ value }) => value).join('」「')
  return `品牌名：疑似异写（答案中出现「${found}」，声明为「${declaredName}」）`
}

function citationLine({ verdict, ownCount, unknownCount }: FactObservation['citations']): string {
  return {
    'own-cited': `引用：含自有来源 ${ownCount} 条`,
    'third-party-only': '引用：仅第三方来源（自有来源 0 条）',
    unattributed: `引用：${unknownCount} 条来源未能归属`,
    'not-declared': '引用：未声明官网，无法判定归属',
    'no-citations': '引用：无引用',
  }[verdict]
}
