import {
  parseQuestionGenerationResult,
  parseQuestionGenerationState,
} from '../../contracts/brand/question-generation.ts'
import type { QuestionGenerationRequest } from '../../contracts/brand/question-request.ts'
import { call, path, write } from '../call.ts'

/** `expectedQuestion` is the question as the user sees it. */
type QuestionChange = ({ question: string } | { goalAchieved: boolean }) & {
  expectedQuestion: string
}

const GENERATION_LIMIT_MS = 45_000

/** Keywords of the brand and the questions that people ask about them. */
export const keywords = {
  keywords: () => call('GET', '/brand-keywords'),
  createKeyword: (keyword: string, idempotencyKey: string, expectedCost?: number) =>
    write('POST', '/brand-keywords', {
      body: { keyword, longTailKeywords: [], expectedCost },
      idempotencyKey,
    }),
  deleteCheckKeyword: (keywordId: string) =>
    call('GET', path`/brand-keywords/${keywordId}/delete-check`),
  deleteKeyword: (keywordId: string) => write('DELETE', path`/brand-keywords/${keywordId}`),

  questions: () => call('GET', '/brand-keywords/questions'),
  addQuestions: (
    keywordIds: readonly string[],
    questions: readonly string[],
    direction?: string,
    generationRequestId?: string,
  ) =>
    write('POST', '/brand-keywords/questions', {
      body: { keywordIds, questions, direction, generationRequestId },
    }),
  updateQuestion: (questionId: string, changes: QuestionChange) =>
    write('PUT', path`/brand-keywords/questions/${questionId}`, { body: changes }),
  batchQuestionStatus: (ids: readonly string[], goalAchieved: boolean) =>
    write('POST', '/brand-keywords/questions/batch-status', { body: { ids, goalAchieved } }),
  batchDeleteQuestions: (ids: readonly string[]) =>
    write('POST', '/brand-keywords/questions/batch-delete', { body: { ids } }),
  deleteCheckQuestion: (questionId: string) =>
    call('GET', path`/brand-keywords/questions/${questionId}/delete-check`),
  deleteQuestion: (questionId: string) =>
    write('DELETE', path`/brand-keywords/questions/${questionId}`),

  /** Gives up after a while. `keywordGeneration` then tells what became of the request. */
  generateQuestions: (
    request: QuestionGenerationRequest & { expectedCost?: number },
    idempotencyKey: string,
  ) =>
    write(
      'POST',
      '/generation/keywords/generate',
      {
        body: request,
        idempotencyKey,
        signal: AbortSignal.timeout(GENERATION_LIMIT_MS),
      },
      parseQuestionGenerationResult,
    ),
  keywordGeneration: (requestId: string) =>
    call('GET', path`/generation/keywords/requests/${requestId}`).then(
      parseQuestionGenerationState,
    ),
}
