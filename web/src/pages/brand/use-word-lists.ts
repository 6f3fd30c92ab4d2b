import { ConsoleApi } from '../../api/index.ts'
import {
  parseKeywordList,
  parseQuestionList,
  type KeywordRecord,
  type QuestionRecord,
} from '../../contracts/brand/keywords.ts'
import { parseWordList, type AffixKind, type WordEntry } from '../../contracts/brand/words.ts'
import { useResource, type Resource } from '../../ui/hooks/use-resource.ts'

export function useKeywords(): Resource<KeywordRecord[]> {
  return useResource('keywords', () => ConsoleApi.keywords().then(parseKeywordList))
}

export function useQuestions(): Resource<QuestionRecord[]> {
  return useResource('questions', () => ConsoleApi.questions().then(parseQuestionList))
}

export function useAffixes(kind: AffixKind): Resource<WordEntry[]> {
  const load = kind === 'prefix' ? ConsoleApi.prefixes : ConsoleApi.suffixes
  return useResource(kind, async () => parseWordList(await load(), kind))
}
