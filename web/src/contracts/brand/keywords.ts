import {
  ensure,
  isBoolean,
  isMissing,
  isNumber,
  listOf,
  matches,
  optional,
  pick,
  recordOf,
  text,
  type Test,
} from '../readers.ts'

// One item that breaks a rule refuses its whole list: half a word library would mislead.

export interface KeywordRecord {
  id: string
  keyword: string
  /** "paused", or anything else for a keyword in use. */
  status?: string
  createdAt?: string
  contentCount: number
  publishedCount: number
  vyrScore: number
  targetEngines: string[]
  longTailKeywords: { q: string; d?: string; source?: string }[]
}

export interface QuestionRecord {
  id: string
  keywordId: string
  question: string
  /** The keyword's text. */
  keyword?: string
  direction?: string
  /** "manual" for a question that somebody typed. */
  source?: string
  status?: string
  createdAt?: string
  /** The user's own mark; no proof that an answer engine took the content up. */
  goalAchieved: boolean
  articleCount: number
  competitorCount: number
  citationSourceCount: number
}

const isName = matches(/\S/u)
const isNote = optional(text())
const isCount = optional((value): value is number => isNumber(value) && value >= 0)

/** Members that the service leaves out or sends as null. */
function optionalList<T>(test: Test<T>): Test<T[] | null | undefined> {
  const isList = listOf(test)
  return (value): value is T[] | null | undefined => isMissing(value) || isList(value)
}

const KEYWORD = {
  id: isName,
  keyword: isName,
  status: isNote,
  createdAt: isNote,
  contentCount: isCount,
  publishedCount: isCount,
  vyrScore: isCount,
  targetEngines: optionalList(text()),
  longTailKeywords: optionalList(recordOf({ q: isName, d: isNote, source: isNote })),
}

export function parseKeywordList(reply: unknown): KeywordRecord[] {
  const message = '关键词列表响应格式无效'
  ensure(Array.isArray(reply), message)
  return reply.map((item) => {
    const keyword = pick(item, KEYWORD, message)
    return {
      ...keyword,
      contentCount: keyword.contentCount ?? 0,
      publishedCount: keyword.publishedCount ?? 0,
      vyrScore: keyword.vyrScore ?? 0,
      targetEngines: keyword.targetEngines ?? [],
      longTailKeywords: (keyword.longTailKeywords ?? []).map(({ q, d, source }) => ({
        q,
        d,
        source,
      })),
    }
  })
}

const QUESTION = {
  id: isName,
  keywordId: isName,
  question: isName,
  keyword: isNote,
  direction: isNote,
  source: isNote,
  status: isNote,
  createdAt: isNote,
  goalAchieved: optional(isBoolean),
  articleCount: isCount,
  competitorCount: isCount,
  citationSourceCount: isCount,
}

export function parseQuestionList(reply: unknown): QuestionRecord[] {
  const message = '提问词列表响应格式无效'
  ensure(Array.isArray(reply), message)
  return reply.map((item) => {
    const question = pick(item, QUESTION, message)
    return {
      ...question,
      // Older records only have a status, which was paused when the goal was reached.
      goalAchieved: question.goalAchieved ?? question.status === 'paused',
      articleCount: question.articleCount ?? 0,
      competitorCount: question.competitorCount ?? 0,
      citationSourceCount: question.citationSourceCount ?? 0,
    }
  })
}
