/*
 * Starts article generation and looks up how it stands. The three starting methods are writes that
 * carry the caller's idempotency key, so the same attempt can be sent again. Their replies, a
 * lookup by request id and the list all go through `parseGenerationState`, so a caller handles one
 * shape from start to finish.
 */
import type {
  BiomimicGeneration,
  CommandGeneration,
  QuickGeneration,
} from '../../contracts/content/generation-request.ts'
import { parseGenerationState } from '../../contracts/content/generation-state.ts'
import { parseKnowledgeExtract } from '../../contracts/brand/knowledge.ts'
import { call, path, write } from '../call.ts'
import { parseEach } from '../replies.ts'

export const articleGeneration = {
  generateByTemplates: (request: CommandGeneration, idempotencyKey: string) =>
    write('POST', '/command/generate', { body: request, idempotencyKey }, parseGenerationState),
  quickGenerate: (request: QuickGeneration, idempotencyKey: string) =>
    write(
      'POST',
      '/command/quick-generate',
      { body: request, idempotencyKey },
      parseGenerationState,
    ),
  // A POST that only extracts, hence a `call`: a failure here doesn't reach `noteWriteFailure`.
  biomimicExtract: (sourceUrl: string) =>
    call('POST', '/command/biomimic-extract', { body: { sourceUrl } }).then(parseKnowledgeExtract),
  biomimicGenerate: (request: BiomimicGeneration, idempotencyKey: string) =>
    write(
      'POST',
      '/command/biomimic-generate',
      { body: request, idempotencyKey },
      parseGenerationState,
    ),

  articleRequest: (requestId: string) =>
    call('GET', path`/generation/requests/${requestId}`).then(parseGenerationState),
  articleRequests: () =>
    call('GET', '/generation/requests').then(
      parseEach(parseGenerationState, '生文任务列表格式无效'),
    ),
}
