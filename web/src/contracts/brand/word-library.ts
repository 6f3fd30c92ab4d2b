/*
 * Checks the three messages of clearing a word library. A preview tells what would be deleted and
 * supplies the version, the request carries that version back with the typed confirmation, and the
 * receipt reports what was deleted. All three share the readers at the end, so scopes and counts
 * obey one set of rules, and each function throws at the first broken rule.
 */
import { isSha256 } from '#bridge/identifiers.ts'
import { hasOnlyKeys, oneOf } from '#bridge/shapes.ts'
import { WORD_LIBRARY_SCOPES, type WordLibraryScope } from '../../domain/brand-data.ts'
import { checkRequestId } from '../../domain/request-id.ts'
import { ensure, isBoolean, keyOf, pick, requireObject, text, whole } from '../readers.ts'

const CLEAR_INVALID = '词库清空参数无效'

/** Clearing a word library deletes for good: the user types the confirmation after a preview. */
export const CLEAR_CONFIRMATION = '清空'

export interface WordLibraryClear {
  scope: WordLibraryScope
  /** The digest of the library that the user saw in the preview. */
  version: string
  requestId: string
  confirmation: typeof CLEAR_CONFIRMATION
}

export interface WordLibraryCounts {
  keywords: number
  questions: number
  prefixes: number
  suffixes: number
}

export interface WordLibraryClearPreview {
  ownerId: string
  scope: WordLibraryScope
  version: string
  counts: WordLibraryCounts
  /** How many articles and writing commands use what would be deleted. */
  affectedArticles: number
  affectedTemplates: number
  /** Work that needs the library now, and the page where it can be ended. */
  blockers: ClearBlocker[]
}

/**
 * Each kind of blocker has one fixed page. A new kind needs an entry here first, or `readBlocker`
 * refuses it and the whole preview with it.
 */
const BLOCKER_PAGES = {
  generation: '/generation/articles',
  monitor: '/monitor',
  website: '/website',
} as const
type BlockerKind = keyof typeof BLOCKER_PAGES

interface ClearBlocker {
  kind: BlockerKind
  count: number
  message: string
  href: (typeof BLOCKER_PAGES)[BlockerKind]
}

export interface WordLibraryClearReceipt {
  requestId: string
  scope: WordLibraryScope
  deleted: WordLibraryCounts
  affectedTemplates: number
  replayed: boolean
}

export function buildWordLibraryClear(values: unknown): WordLibraryClear {
  const form = requireObject(values, CLEAR_INVALID)
  // The confirmation is compared exactly and without trimming, so "清空" followed by a space is
  // refused. Unknown members are refused rather than dropped, so nothing the caller added gets
  // lost unnoticed.
  ensure(
    hasOnlyKeys(form, ['scope', 'version', 'requestId', 'confirmation']) &&
      form.confirmation === CLEAR_CONFIRMATION,
    `请输入“${CLEAR_CONFIRMATION}”确认本次操作`,
  )
  return {
    scope: readScope(form.scope),
    version: readVersion(form.version),
    requestId: checkRequestId(form.requestId),
    confirmation: CLEAR_CONFIRMATION,
  }
}

/**
 * Blockers do not make the parser throw; they are returned along with the counts. A malformed
 * blocker does, since a list without it would hide a reason not to clear.
 */
export function parseWordLibraryClearPreview(reply: unknown): WordLibraryClearPreview {
  const preview = requireObject(reply, CLEAR_INVALID)
  const { ownerId, blockers } = preview
  ensure(text(1)(ownerId) && Array.isArray(blockers), '词库预览响应无效')
  return {
    ownerId,
    blockers: blockers.map(readBlocker),
    scope: readScope(preview.scope),
    version: readVersion(preview.version),
    counts: readCounts(preview.counts),
    affectedArticles: readCount(preview.affectedArticles),
    affectedTemplates: readCount(preview.affectedTemplates),
  }
}

export function parseWordLibraryClearReceipt(reply: unknown): WordLibraryClearReceipt {
  const receipt = requireObject(reply, CLEAR_INVALID)
  const { replayed } = receipt
  // This flag must be a real boolean, as it separates a repeated answer from a first one; a
  // missing flag is not read as false.
  ensure(isBoolean(replayed), '词库清空回执无效')
  return {
    requestId: checkRequestId(receipt.requestId),
    scope: readScope(receipt.scope),
    deleted: readCounts(receipt.deleted),
    affectedTemplates: readCount(receipt.affectedTemplates),
    replayed,
  }
}

const isScope = oneOf(WORD_LIBRARY_SCOPES)

function readScope(value: unknown): WordLibraryScope {
  ensure(isScope(value), '请选择要清空的词库')
  return value
}

function readVersion(value: unknown): string {
  // The message asks for a new preview because that is where a valid version comes from. Only the
  // form is checked here, not whether the library still matches it.
  ensure(isSha256(value), '请重新预览清空范围')
  return value
}

/**
 * Whole numbers from zero up. Zero is valid, as a part of the library may be empty.
 */
const isCount = whole(0)

function readCount(value: unknown): number {
  ensure(isCount(value), '词库数量无效')
  return value
}

function readCounts(value: unknown): WordLibraryCounts {
  const counts = { keywords: isCount, questions: isCount, prefixes: isCount, suffixes: isCount }
  // A value that is no object and a bad count inside one lead to different messages. All four
  // counts are required.
  return pick(requireObject(value, CLEAR_INVALID), counts, '词库数量无效')
}

const isBlockerKind = keyOf(BLOCKER_PAGES)

function readBlocker(value: unknown): ClearBlocker {
  const blocker = requireObject(value, CLEAR_INVALID)
  const { kind, message } = blocker
  // The order matters: the kind must be known before it can select a page from the table.
  ensure(
    isBlockerKind(kind) && text(1)(message) && blocker.href === BLOCKER_PAGES[kind],
    '词库引用响应无效',
  )
  // The address is taken from the table, which equals the one in the reply by now and has the
  // narrower type that `ClearBlocker` asks for.
  return { kind, count: readCount(blocker.count), message, href: BLOCKER_PAGES[kind] }
}
