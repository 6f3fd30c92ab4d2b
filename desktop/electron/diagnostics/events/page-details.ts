/*
 * Cuts what is known of a platform's page and its scripts down to fixed words, bounded whole
 * numbers and booleans before it goes into a diagnostic. The two tables name the fields that may
 * pass, each with its reader; pick copies those that pass into a new object, so a field that no
 * table names is dropped. A page record of another schema gives undefined, and a trace that is no
 * array gives an empty list.
 */
import { isRecord, isWhole, oneOf } from '#bridge/shapes.ts'
import { DAY_MS } from '../../core/beijing-time.ts'
import { each, flag, pick, whole, word } from './value-readers.ts'

/** What may be told of a platform's page and of the commands that ran in it. */

const PAGE_STRUCTURE = {
  observation: word([
    'fields-present',
    'title-missing',
    'body-missing',
    'both-missing',
    'fields-hidden',
    'fields-ambiguous',
    'body-readonly',
    'page-loading',
  ]),
  readyState: word(['loading', 'interactive', 'complete']),
  ...each(
    [
      'titleCandidates',
      'visibleTitles',
      'bodyCandidates',
      'visibleBodies',
      'readOnlyBodies',
      'frameCount',
      'unreadableFrames',
      'fileInputs',
      'visibleFileInputs',
      'imageButtons',
      'visibleImageButtons',
      'imageCount',
      'pendingImages',
      'markerCount',
      'dialogCount',
      'managementCards',
      'pendingBadges',
      'publishedBadges',
      'guideDialogs',
    ],
    whole(0, 256),
  ),
  sampledAtMs: whole(0, DAY_MS),
  ...each(
    [
      'titleHint',
      'bodyHint',
      'iframeEditor',
      'lexicalEditor',
      'proseMirrorEditor',
      'evaEditor',
      'scanTruncated',
    ],
    flag,
  ),
}

/** How an editor page is built, in counts and flags. */
export function safePageDiagnostic(value: unknown): Record<string, unknown> | undefined {
  // Fields that fail their reader are left out one by one: a frameCount of 300 goes, as it is
  // above 256, while the rest stays.
  if (!isRecord(value) || value.schema !== 1) return undefined
  return { schema: 1, ...pick(value, PAGE_STRUCTURE) }
}

const MAX_TRACE = 12

const TRACED_COMMAND = {
  command: word([
    'inspect',
    'clear',
    'fill',
    'check',
    'guard',
    'image',
    'imageConfirm',
    'imageUpload',
    'cover',
    'ai',
    'status',
    'submit-target',
    'confirmation-target',
    'result-target',
    'public',
    'creation-source',
  ]),
  ...each(
    ['ready', 'filled', 'cleared', 'inserted', 'accepted', 'loading', 'login', 'ambiguous'],
    flag,
  ),
  ...each(['elapsedMs', 'durationMs'], whole(0, DAY_MS)),
}

/** The last page commands of a publishing, and how each went. */
export function safePublishingTrace(value: unknown): Record<string, unknown>[] {
  // The cut to the last 12 comes before the filter, so rows without a known command use up places:
  // of 14 rows with one such among the last 12, 11 are left.
  if (!Array.isArray(value)) return []
  return value
    .slice(-MAX_TRACE)
    .map((row) => pick(row, TRACED_COMMAND))
    .filter(({ command }) => command !== undefined)
}

const isScriptSource = oneOf(['builtin', 'pack'])

/** Which version of the page scripts was at work. */
export function pageScriptMetadata(
  value: unknown,
): { source: 'builtin' | 'pack'; sequence: number } | undefined {
  if (!isRecord(value) || !isScriptSource(value.source)) return undefined
  const { source, sequence } = value
  // Zero is a valid sequence; without a whole number the source isn't told either.
  return isWhole(sequence, 0) ? { source, sequence } : undefined
}
