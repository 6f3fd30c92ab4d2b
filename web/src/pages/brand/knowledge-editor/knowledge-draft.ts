import { oneOf } from '#bridge/shapes.ts'
import { ConsoleApi } from '../../../api/index.ts'
import {
  checkKnowledgeItem,
  type KnowledgeItem,
  type KnowledgeRecord,
} from '../../../contracts/brand/knowledge.ts'
import { asObject, isBoolean, pick, text, textOr } from '../../../contracts/readers.ts'
import { readConfirmedCost } from '../../../domain/prices.ts'
import { checkRequestId } from '../../../domain/request-id.ts'

/** The editor's form, as the tab keeps it through reloads. */
export interface KnowledgeDraft extends KnowledgeItem {
  mode: 'manual' | 'url' | 'document'
  /** The text goes behind that of the item `targetId`. */
  append: boolean
  targetId: string
  url: string
  /** An extraction has filled the fields. */
  preview: boolean
  /** The save whose outcome is unknown, and the price at which it was sent. */
  requestId?: string
  expectedCost?: number
  /** The version of the item that the edit or the addition is based on. */
  expectedUpdatedAt?: string
}

export const EMPTY_KNOWLEDGE_DRAFT: KnowledgeDraft = {
  title: '',
  content: '',
  source: '',
  category: 'company',
  imageUrls: [],
  albumCategoryIds: [],
  relatedKeywords: [],
  mode: 'manual',
  append: false,
  targetId: '',
  url: '',
  preview: false,
}

const FORM = {
  mode: oneOf(['manual', 'url', 'document']),
  append: isBoolean,
  preview: isBoolean,
  targetId: text(),
  url: text(),
  title: text(),
  content: text(),
  source: text(),
}

/** The texts stay as they were typed: a save that is sent again must be the same to the letter. */
export function parseKnowledgeDraft(stored: unknown): KnowledgeDraft {
  const form = pick(stored, FORM, '知识草稿格式无效')
  const members = asObject(stored)
  const { requestId } = members
  return {
    ...checkKnowledgeItem({ ...members, title: form.title.trim() ? form.title : '草稿' }),
    ...form,
    requestId: requestId === undefined ? undefined : checkRequestId(requestId),
    expectedCost: readConfirmedCost(members),
    expectedUpdatedAt: textOr(members.expectedUpdatedAt, undefined),
  }
}

/** Adds, rewrites or appends, as the draft says. */
export function sendKnowledgeDraft(
  draft: KnowledgeDraft,
  editId: string,
): Promise<KnowledgeRecord> {
  const { title, content, category, source, albumCategoryIds, imageUrls, relatedKeywords } = draft
  const { requestId, expectedCost, expectedUpdatedAt } = draft
  if (draft.append) {
    const addition = { appendContent: content, source, imageUrls, expectedUpdatedAt }
    return ConsoleApi.updateKnowledge(draft.targetId, addition, requestId)
  }
  const item = { title, content, category, source, albumCategoryIds, imageUrls, relatedKeywords }
  return editId
    ? ConsoleApi.updateKnowledge(editId, { ...item, expectedCost, expectedUpdatedAt }, requestId)
    : ConsoleApi.addKnowledge({ ...item, expectedCost }, requestId)
}
