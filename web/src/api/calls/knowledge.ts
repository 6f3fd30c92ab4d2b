import {
  parseKnowledgeExtract,
  parseKnowledgeItem,
  parseKnowledgeOptions,
  parseKnowledgeSummaries,
  type KnowledgeItem,
} from '../../contracts/brand/knowledge.ts'
import { call, filesForm, path, write } from '../call.ts'

type PricedItem = KnowledgeItem & { expectedCost?: number }

/** The whole item anew, or more text for it, which is free. */
type KnowledgeChange = (
  | PricedItem
  | ({ appendContent: string } & Pick<KnowledgeItem, 'source' | 'imageUrls'>)
) & { expectedUpdatedAt?: string }

export const knowledge = {
  knowledgeSummaries: () =>
    call('GET', '/settings/knowledge?view=summary').then(parseKnowledgeSummaries),
  knowledgeOptions: () =>
    call('GET', '/settings/knowledge?view=options').then(parseKnowledgeOptions),
  knowledgeById: (knowledgeId: string) =>
    call('GET', path`/settings/knowledge/${knowledgeId}`).then(parseKnowledgeItem),

  addKnowledge: (item: PricedItem, idempotencyKey?: string) =>
    write('POST', '/settings/knowledge', { body: item, idempotencyKey }, parseKnowledgeItem),
  updateKnowledge: (knowledgeId: string, item: KnowledgeChange, idempotencyKey?: string) =>
    write(
      'PUT',
      path`/settings/knowledge/${knowledgeId}`,
      { body: item, idempotencyKey },
      parseKnowledgeItem,
    ),
  deleteKnowledge: (knowledgeId: string) =>
    write('DELETE', path`/settings/knowledge/${knowledgeId}`),

  fetchKnowledgeUrl: (url: string) =>
    call('POST', '/settings/knowledge/fetch-url', { body: { url } }).then(parseKnowledgeExtract),
  uploadKnowledgeFile: (file: File) =>
    call('POST', '/settings/knowledge/upload', { body: filesForm('file', [file]) }).then(
      parseKnowledgeExtract,
    ),
}
