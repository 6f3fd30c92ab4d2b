import type { KeywordRecord, QuestionRecord } from '../../../contracts/brand/keywords.ts'
import { questionDirectionLabel } from './question-directions.ts'

/** One request: every text under every keyword. */
export interface AddBatch {
  keywordIds: readonly string[]
  questions: readonly string[]
}

export interface SortOrder {
  key: 'articleCount' | 'competitorCount' | 'citationSourceCount'
  descending: boolean
}

export function splitQuestionLines(typed: string): string[] {
  return [...new Set(typed.split('\n').map((line) => line.trim()))].filter((line) => line !== '')
}

/** Every prefix with every suffix around each keyword. A keyword alone is no question. */
export function combineQuestions(
  keywords: readonly Pick<KeywordRecord, 'id' | 'keyword'>[],
  prefixes: readonly string[],
  suffixes: readonly string[],
): AddBatch[] {
  if (prefixes.length === 0 && suffixes.length === 0) return []
  const before = prefixes.length > 0 ? prefixes : ['']
  const after = suffixes.length > 0 ? suffixes : ['']
  return keywords.map(({ id, keyword }) => {
    const texts = before.flatMap((prefix) => after.map((suffix) => prefix + keyword + suffix))
    return { keywordIds: [id], questions: [...new Set(texts)] }
  })
}

export function filterQuestions(
  questions: readonly QuestionRecord[],
  keywordId: string,
  search: string,
  order?: SortOrder,
): QuestionRecord[] {
  const term = search.trim().toLowerCase()
  const holdsTerm = ({ question, keyword = '', direction }: QuestionRecord) =>
    [question, keyword, questionDirectionLabel(direction)].some((text) =>
      text.toLowerCase().includes(term),
    )
  const passing = questions.filter(
    (question) =>
      (!keywordId || question.keywordId === keywordId) && (!term || holdsTerm(question)),
  )
  if (!order) return passing
  const sign = order.descending ? -1 : 1
  return passing.toSorted((a, b) => sign * (a[order.key] - b[order.key]))
}

export function countByKeyword(questions: readonly QuestionRecord[]): Map<string, number> {
  const counts = new Map<string, number>()
  for (const { keywordId } of questions) counts.set(keywordId, (counts.get(keywordId) ?? 0) + 1)
  return counts
}
