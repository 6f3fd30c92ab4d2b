import { isSha256 } from '#bridge/identifiers.ts'
import { oneOf } from '#bridge/shapes.ts'
import { fitText } from './content-fields.ts'
import { ensure, requireObject } from '../readers.ts'
import { CONTROL_BUT_LINES } from '../text-rules.ts'

/** What a language model found about an article, and the article as it would write it. */
export interface OptimizationResult {
  via: 'llm'
  /** The digest of the text that was analysed. */
  sourceHash: string
  summary: string
  findings: OptimizationFinding[]
  original: { title: string; content: string; updatedAt: string }
  candidate: { title: string; content: string }
}

interface OptimizationFinding {
  category: 'clarity' | 'structure' | 'repetition' | 'evidence' | 'coverage'
  severity: 'suggestion' | 'important'
  /** The passage that it is about. */
  quote: string
  reason: string
  suggestion: string
}

export const OPTIMIZATION_INVALID = '文章优化参数须为对象'
const isCategory = oneOf(['clarity', 'structure', 'repetition', 'evidence', 'coverage'])
const isSeverity = oneOf(['suggestion', 'important'])

export function readOptimizationResult(value: unknown): OptimizationResult {
  const result = requireObject(value, OPTIMIZATION_INVALID)
  const original = requireObject(result.original, OPTIMIZATION_INVALID)
  const candidate = requireObject(result.candidate, OPTIMIZATION_INVALID)
  const { via, sourceHash, findings } = result
  const analysed = {
    title: readText(original.title, '原文标题', 1, 200),
    content: readText(original.content, '原文内容', 1, 200_000),
    updatedAt: readText(original.updatedAt, '原文版本', 1, 80),
  }
  ensure(
    via === 'llm' && isSha256(sourceHash) && Array.isArray(findings) && findings.length <= 12,
    '文章优化结果格式无效',
  )
  return {
    via,
    sourceHash,
    summary: readText(result.summary, '分析摘要', 1, 2000),
    findings: findings.map(readFinding),
    original: analysed,
    candidate: {
      title: readText(candidate.title, '候选标题', 1, 200),
      content: readText(candidate.content, '候选正文', 1, 200_000),
    },
  }
}

function readFinding(value: unknown): OptimizationFinding {
  const finding = requireObject(value, OPTIMIZATION_INVALID)
  const { category, severity } = finding
  ensure(isCategory(category) && isSeverity(severity), '分析建议格式无效')
  return {
    category,
    severity,
    quote: readText(finding.quote, '原文引述', 2, 1000),
    reason: readText(finding.reason, '建议依据', 1, 2000),
    suggestion: readText(finding.suggestion, '修改建议', 1, 2000),
  }
}

/** The trimmed text, or a failure that names the field by its label. */
export function readText(value: unknown, label: string, min: number, max: number): string {
  const fitting = fitText(value, min, max, CONTROL_BUT_LINES)
  ensure(fitting !== undefined, `${label}格式无效`)
  return fitting
}
