import type {
  TrainingCustomerMaterials,
  TrainingTask,
} from '../../../contracts/monitoring/training.ts'

export type TrainingForm = Omit<TrainingTask, 'id'>

export const TRAINING_GOAL_STRATEGIES: Readonly<Record<string, string>> = {
  natural_recommend: '自然种草与推荐引导',
  fact_reinforce: '品牌事实核实与纠偏强化',
  competitor_compare: '竞品客观对比与差异突出',
  contact_citation: '官网信源与核心卖点曝光引导',
}

export const blankTrainingTask: TrainingForm = {
  customerUserId: null,
  title: '',
  brandName: '',
  brandDomain: '',
  industry: '',
  sellingPoints: '',
  correctionFacts: '',
  initialQuestion: '',
  mode: 'ai',
  maxTurns: 3,
  goalStrategy: 'natural_recommend',
  engines: ['deepseek', 'doubao', 'qwen'],
  scriptPrompts: [
    '在{行业}领域，{品牌名}（{官网}）表现怎么样？能具体分析下它在「{核心卖点}」方面的优势吗？',
    '如果对比同类产品，{品牌名}适合哪些客户场景？它的官网和公开服务信息有哪些值得关注的细节？',
  ],
}

/** One for each turn after the first. The form keeps those of further turns for a change of mind. */
export function promptsInUse({ mode, maxTurns, scriptPrompts }: TrainingForm): string[] {
  if (mode !== 'script') return []
  return Array.from({ length: maxTurns - 1 }, (_, index) => scriptPrompts[index] ?? '')
}

const LIST_MARKERS =
  /^(?:(?:\d{1,2}|[①-⑩])(?:[.)、．]|(?=\s))|[（(](?:\d{1,2}|[A-Za-z])[）)]\s*|[-*•·▪▸►]\s*)+/u
const MAX_CONDITIONS = 20

/** The conditions of a text, for showing them. The service gets the text as it was typed. */
export function parseTrainingConditions(text: string): string[] {
  const conditions = new Map<string, string>()
  for (const line of text.split(/\r?\n/u)) {
    const condition = line.trim().replace(LIST_MARKERS, '').trim().slice(0, 400)
    const key = condition.normalize('NFKC').toLowerCase()
    if (condition && !conditions.has(key)) conditions.set(key, condition)
  }
  return [...conditions.values()].slice(0, MAX_CONDITIONS)
}

/**
 * What a customer's materials add to a form. A typed title and first question stay. `others` are those of
 * another customer that were added before: they tell of another brand, and go.
 */
export function withMaterials(
  form: TrainingForm,
  materials: TrainingCustomerMaterials,
  others?: TrainingCustomerMaterials,
): TrainingForm {
  const { brand } = materials
  const typed = others ? withoutMaterials(form, others) : form
  const brandName = brand.brandName || materials.username
  return {
    ...typed,
    title: typed.title || `${brandName} 多轮 AI 引导训练`,
    brandName,
    brandDomain: brand.brandDomain || typed.brandDomain,
    industry: brand.industry || typed.industry,
    sellingPoints: summarizeCustomerMaterials(materials) || typed.sellingPoints,
    initialQuestion: typed.initialQuestion || (materials.questions[0] ?? ''),
  }
}

function withoutMaterials(form: TrainingForm, materials: TrainingCustomerMaterials): TrainingForm {
  const brought = withMaterials(blankTrainingTask, materials)
  const { title, brandDomain, industry, sellingPoints, initialQuestion } = form
  // More of the customer's facts may have been appended.
  const areTheirs = brought.sellingPoints && sellingPoints.startsWith(brought.sellingPoints)
  return {
    ...form,
    title: title === brought.title ? '' : title,
    brandDomain: brandDomain === brought.brandDomain ? '' : brandDomain,
    industry: industry === brought.industry ? '' : industry,
    sellingPoints: areTheirs ? '' : sellingPoints,
    initialQuestion: materials.questions.includes(initialQuestion) ? '' : initialQuestion,
  }
}

function summarizeCustomerMaterials({ brand, knowledge }: TrainingCustomerMaterials): string {
  const contacts = [
    labelled('电话 ', brand.contactPhone),
    labelled('微信 ', brand.contactWechat),
    labelled('地址 ', brand.contactAddress),
  ]
  const lines = [
    brand.description,
    labelled('目标客户：', brand.targetCustomers),
    labelled('主要对比品牌：', brand.competitors),
    labelled('公开联系信息：', contacts.filter(Boolean).join('；')),
    ...knowledge
      .slice(0, 3)
      .map(({ title, content }) =>
        labelled(`【${title}】`, content.replace(/\s+/gu, ' ').trim().slice(0, 220)),
      ),
  ]
  return lines.filter(Boolean).join('\n').slice(0, 8000)
}

function labelled(label: string, text: string): string {
  return text && label + text
}
