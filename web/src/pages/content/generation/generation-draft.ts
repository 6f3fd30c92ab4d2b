import { oneOf } from '#bridge/shapes.ts'
import type { Attempt } from '../../../api/attempt.ts'
import { ARTICLE_INVALID } from '../../../contracts/content/article.ts'
import {
  buildGenerationRequest,
  type BiomimicGeneration,
  type CommandGeneration,
  type GenerationMode,
  type GenerationRequest,
  type QuickGeneration,
} from '../../../contracts/content/generation-request.ts'
import {
  parseGenerationState,
  type GenerationState,
} from '../../../contracts/content/generation-state.ts'
import { asObject, ensure, isMissing } from '../../../contracts/readers.ts'
import { hasFieldsOf } from '../stored-form.ts'

export const COMPLIANCE_PROMPT =
  '合规要求：不得使用绝对化、承诺性或夸大表述；不得编造资质、排名、销量、案例、权威背书或具体效果数据；涉及价格、周期、效果时使用“通常、可能、需结合实际情况评估、以服务方案为准”等谨慎表述；内容必须真实、可核验、符合广告法和平台规范。'

export interface BiomimicValues extends BiomimicGeneration {
  /** Without it the brand's fields keep what was typed, and are not sent. */
  useBrand: boolean
}

export interface GenerationAttempt extends Attempt {
  request: GenerationRequest
}

/** All that the page keeps through a reload: the form of every mode, and the request under way. */
export interface GenerationDraft {
  mode: GenerationMode
  command: CommandGeneration
  quick: QuickGeneration
  bio: BiomimicValues
  operation: GenerationAttempt | null
  /** The last state that the service told. */
  result: GenerationState | null
}

/** The day is that of UTC. */
export function datedPlanName(prefix: string): string {
  return `${prefix}-${new Date().toISOString().slice(0, 10)}`
}

export function readGenerationDraft(stored: unknown): GenerationDraft {
  const empty = defaultGenerationDraft()
  const { mode, command, quick, bio, operation, result } = asObject(stored)
  const fits =
    oneOf(['command', 'quick', 'biomimic'])(mode) &&
    hasFieldsOf(empty.command, command) &&
    hasFieldsOf(empty.quick, quick) &&
    hasFieldsOf(empty.bio, bio)
  if (!fits) return empty
  return {
    mode,
    command,
    quick,
    bio,
    operation: isMissing(operation) ? null : readAttempt(operation),
    result: isMissing(result) ? null : parseGenerationState(result),
  }
}

/** The request of the form that is shown. Throws what the user has to mend. */
export function requestFromDraft({
  mode,
  command,
  quick,
  bio,
}: GenerationDraft): GenerationRequest {
  const forms = {
    command,
    quick: { ...quick, planName: quick.planName || datedPlanName('快速生成') },
    biomimic: {
      ...bio,
      planName: bio.planName || datedPlanName('爆文仿生'),
      ...(!bio.useBrand && { brandName: '', brandKnowledgeId: '', albumCategoryIds: [] }),
    },
  }
  return buildGenerationRequest(forms[mode], mode)
}

function readAttempt(stored: unknown): GenerationAttempt {
  const { key, request, readOnly } = asObject(stored)
  ensure(typeof key === 'string' && (readOnly === undefined || readOnly === true), ARTICLE_INVALID)
  return { key, request: buildGenerationRequest(request), readOnly }
}

function defaultGenerationDraft(): GenerationDraft {
  const basics = { articleCount: 1, platformStyle: '' } as const
  return {
    mode: 'command',
    command: {
      ...basics,
      mode: 'command',
      planName: '',
      templateIds: [],
      targetEngine: 'deepseek',
    },
    quick: {
      ...basics,
      mode: 'quick',
      planName: datedPlanName('快速生成'),
      brandName: '',
      keyword: '',
      keywordId: '',
      question: '',
      questionId: '',
      albumCategoryId: '',
      promptText: COMPLIANCE_PROMPT,
    },
    bio: {
      ...basics,
      mode: 'biomimic',
      planName: datedPlanName('爆文仿生'),
      sourceUrl: '',
      sourceContent: '',
      brandName: '',
      brandKnowledgeId: '',
      brandPosition: 1,
      albumCategoryIds: [],
      useBrand: false,
    },
    operation: null,
    result: null,
  }
}
