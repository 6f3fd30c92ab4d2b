import type {
  BiomimicGeneration,
  CommandGeneration,
  QuickGeneration,
} from '../../contracts/content/generation-request.ts'
import { parseGenerationState } from '../../contracts/content/generation-state.ts'
import { parseKnowledgeExtract } from '../../contracts/brand/knowledge.ts'
import { call, path } from '../call.ts'
import { parseEach } from '../replies.ts'

export const articleGeneration = {
  generateByTemplates: (request: CommandGeneration, idempotencyKey: string) =>
    call('POST', '/command/generate', { body: request, idempotencyKey }).then(parseGenerationState),
  quickGenerate: (request: QuickGeneration, idempotencyKey: string) =>
    call('POST', '/command/quick-generate', { body: request, idempotencyKey }).then(
      parseGenerationState,
    ),
  biomimicExtract: (sourceUrl: string) =>
    call('POST', '/command/biomimic-extract', { body: { sourceUrl } }).then(parseKnowledgeExtract),
  biomimicGenerate: (request: BiomimicGeneration, idempotencyKey: string) =>
    call('POST', '/command/biomimic-generate', { body: request, idempotencyKey }).then(
      parseGenerationState,
    ),

  articleRequest: (requestId: string) =>
    call('GET', path`/generation/requests/${requestId}`).then(parseGenerationState),
  articleRequests: () =>
    call('GET', '/generation/requests').then(
      parseEach(parseGenerationState, '生文任务列表格式无效'),
    ),
}
