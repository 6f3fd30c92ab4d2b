import { isSha256 } from '#bridge/identifiers.ts'
import { ENGINE_KEYS, PLATFORM_KEYS } from '#bridge/platforms.ts'
import { isRecord, isWhole } from '#bridge/shapes.ts'
import { CONNECTION_REASONS } from '../../link/connection-failure.ts'
import { DAY_MS } from '../../core/beijing-time.ts'
import { safeBlockedOrigin } from './blocked-origin.ts'
import { BUNDLE_RAW_LIMIT, LARGE_BUNDLE_RAW_LIMIT } from '../bundles/bundle-limits.ts'
import * as words from './diagnostic-words.ts'
import { isFailureCode, isPageFailureCode } from './failure-code.ts'
import { pageScriptMetadata, safePageDiagnostic, safePublishingTrace } from './page-details.ts'
import {
  diagnosticPublicUrl,
  parseWechatArticle,
  wechatArticleUrl,
  type WechatArticle,
} from './public-url.ts'
import {
  accepted,
  each,
  flag,
  form,
  pick,
  readIdentifier,
  whole,
  word,
  type ValueReader,
} from './value-readers.ts'

type Members = Record<string, unknown>

/** The areas that know best what of their own details is harmless. Without one, none of them is told. */
export interface DetailFilters {
  /** Of an engine's window; nothing without an engine. */
  monitor?: (details: Members) => Members | null | undefined
  /** Of the steps that lead a Xiaohongshu note to its form; empty for anything else. */
  xiaohongshuForm?: (trace: unknown) => unknown[]
}

/** Adds the details that may be told to a record. Later rows may replace what earlier ones wrote. */
export function readDetails(record: Members, details: Members, filters: DetailFilters): Members {
  const told = { ...record }
  for (const row of ROWS) Object.assign(told, row(told, details, filters))
  return told
}

/** Some of the details, if they belong to the record. */
type Row = (record: Members, details: Members, filters: DetailFilters) => Members | undefined

function fields(readers: Readonly<Record<string, ValueReader>>): Row {
  return (_record, details) => pick(details, readers)
}

function when(applies: (record: Members) => boolean, ...rows: Row[]): Row {
  return (record, details, filters) => {
    const told: Members = {}
    if (!applies(record)) return told
    for (const row of rows) Object.assign(told, row({ ...record, ...told }, details, filters))
    return told
  }
}

const count = whole(0, 256)

const isPublishing = ({ kind }: Members): boolean => kind === 'publishing'
const isOperation = ({ kind }: Members): boolean => kind === 'operation'
const isMonitoring = (record: Members): boolean =>
  isOperation(record) && record.channel === 'monitor'
const isSignIn = (record: Members): boolean =>
  isOperation(record) && record.channel === 'platform-auth'
const isXiaohongshu = (record: Members): boolean =>
  isPublishing(record) && record.platformKey === 'xiaohongshu'
/** Records that a capture of a page belongs to. */
const hasPage = (record: Members): boolean =>
  isPublishing(record) || (isMonitoring(record) && record.engine !== undefined)

/** What the AI assistance did where the fixed rules failed. */
export function isAssistReport({ kind, action, code }: Members): boolean {
  return (
    kind === 'operation' && action === 'aiAssist' && words.ASSIST_CODES.includes(code as string)
  )
}

const ROWS: readonly Row[] = [
  when(
    isAssistReport,
    fields({
      engine: word(ENGINE_KEYS),
      taskId: readIdentifier,
      jobId: readIdentifier,
      aiStage: form(/^[a-z-]{3,40}$/u),
      aiVerdict: word(words.ASSIST_VERDICTS),
      aiAction: word(words.ASSIST_ACTIONS),
      aiProbeState: word(words.ASSIST_PROBE_STATES),
      aiHardWall: word(words.ASSIST_HARD_WALLS),
      aiSelector: readSelector,
      aiSecondarySelector: readSelector,
      pageBundleCapture: word(['pending', 'ready', 'failed']),
      pageBundle: bundleReference(BUNDLE_RAW_LIMIT),
    }),
  ),
  when(
    isMonitoring,
    (_record, details, { monitor }) => monitor?.(details) ?? undefined,
    fields({
      connectionReason: word(CONNECTION_REASONS),
      closeCode: whole(1000, 4999),
      httpStatus: whole(100, 599),
    }),
  ),
  fields({
    commandId: readIdentifier,
    resultCheckTrigger: word(['automatic', 'websocket']),
  }),
  when(
    (record) => isOperation(record) && record.action === 'collectScenes',
    fields(each(['sceneCount', 'failedSceneCount', 'skippedSceneCount'], whole(0, 64))),
  ),
  fields({ navigationFailureCode: accepted(isFailureCode) }),
  when(
    isPublishing,
    fields({
      pageScripts: pageScriptMetadata,
      scriptContract: whole(1, 256),
      scriptSha256: accepted(isSha256),
    }),
  ),
  when(
    hasPage,
    fields({
      captureTriggerCode: accepted(isPageFailureCode),
      pageBundleCapture: word(['pending', 'ready', 'failed']),
      pageBundle: bundleReference(LARGE_BUNDLE_RAW_LIMIT),
      pageDiagnostic: safePageDiagnostic,
      commandTrace: (trace) => filled(safePublishingTrace(trace)),
    }),
  ),
  when(isOperation, fields({ platformKey: word(PLATFORM_KEYS) })),
  when(
    (record) => isSignIn(record) && record.code === 'AUTH_NAVIGATION_BLOCKED',
    fields({ blockedOrigin: safeBlockedOrigin }),
  ),
  when(isSignIn, fields({ errorCode: whole(-9999, -1) })),
  fields({
    reason: word(words.REASONS),
    purpose: word(['body', 'cover']),
    width: whole(1, 10_000),
    height: whole(1, 10_000),
    zoom: accepted((value) => typeof value === 'number' && value >= 0.25 && value <= 5),
    ...each(words.EDITOR_COUNTS, count),
    ...each(
      [
        'manualHandoffUnavailable',
        'windowFocused',
        'pageLoading',
        'lastInspectReady',
        'lastInspectLogin',
        'lastInspectLoading',
        'lastInspectBlank',
        'lastResultTitleMatched',
        'coverKnown',
        'coverOpening',
        'mutationStarted',
      ],
      flag,
    ),
    lastResultState: word(words.RESULT_STATES),
    field: word(['title', 'body']),
    inputPhase: word(['clear', 'fill']),
  }),
  (record, { observation }) => {
    if (observation !== true) return undefined
    return { observation, ...(isPublishing(record) && { outcome: 'observation' }) }
  },
  fields({
    pageKind: word(words.PAGE_KINDS),
    ...each(
      [
        'navigationCount',
        'loginReturns',
        'loginRequestCount',
        'resourceFailureCount',
        'scriptErrorCount',
        'waitRefreshAttempts',
        'waitRefreshFailures',
      ],
      count,
    ),
    resourceType: word(words.RESOURCE_TYPES),
    scriptErrorName: word(words.SCRIPT_ERRORS),
    targetProbeCount: whole(1, 64),
    targetReady: flag,
    ...each(['targetReason', 'targetInitialReason'], word(words.TARGET_REASONS)),
    lastLoginHttpStatus: whole(100, 599),
    ...each(['elapsedMs', 'stalledMs', 'thresholdMs'], whole(0, DAY_MS)),
    progress: whole(0, 100),
    recoveryAttempts: whole(0, 2),
    lastCommand: word(words.PAGE_COMMANDS),
    promptType: word(words.PROMPTS),
    ...each(words.PUBLIC_PAGE_FLAGS, flag),
    ...each(words.ARTICLE_COUNTS, count),
  }),
  when(isPublishing, publicArticle),
  fields({
    loadTimeoutMs: whole(1, 120_000),
    expectedImageCount: whole(0, 20),
    networkCode: word(words.NETWORK_CODES),
  }),
  when(
    isXiaohongshu,
    (_record, { formTrace }, { xiaohongshuForm }) => {
      const told = filled(xiaohongshuForm?.(formTrace))
      return told && { formTrace: told }
    },
    fields({
      generationReason: word(words.GENERATION_REASONS),
      generationVerified: flag,
      ...each(
        ['expectedDownloads', 'completedDownloads', 'pendingDownloads', 'failedDownloads'],
        whole(0, 48),
      ),
    }),
  ),
]

// oxlint-disable-next-line no-control-regex
const CONTROL_CHARACTERS = /[\u0000-\u001F]/gu

/** A control's selector is the one free text that we learn: it shows how a page changed. */
function readSelector(value: unknown): string | undefined {
  if (typeof value !== 'string' || value.trim() === '') return undefined
  return value.replace(CONTROL_CHARACTERS, ' ').trim().slice(0, 240)
}

/** Names the bundle. What the small form may hold is fixed; what the large one may, is the record's. */
function bundleReference(largeLimit: number): ValueReader {
  return (bundle) => {
    if (!isRecord(bundle)) return undefined
    const { schema, sha256, rawBytes } = bundle
    const limit = schema === 1 ? BUNDLE_RAW_LIMIT : largeLimit
    const known = (schema === 1 || schema === 2) && isSha256(sha256) && isWhole(rawBytes, 1, limit)
    return known ? { schema, sha256, rawBytes } : undefined
  }
}

function filled<T>(list: T[] | undefined): T[] | undefined {
  return list?.length ? list : undefined
}

/** Where readers find the post, if there is one. */
function publicArticle({ platformKey }: Members, details: Members): Members | undefined {
  const publicUrl =
    diagnosticPublicUrl(platformKey as string, details.publicUrl) ??
    (platformKey === 'wechat_mp' ? readWechatArticle(details.publicArticle) : undefined)
  if (publicUrl === undefined) return undefined
  const article = platformKey === 'wechat_mp' ? parseWechatArticle(publicUrl) : undefined
  return { publicUrl, ...(article && { publicArticle: { kind: 'wechat-query', ...article } }) }
}

function readWechatArticle(article: unknown): string | undefined {
  if (!isRecord(article) || article.kind !== 'wechat-query') return undefined
  const { biz, mid, idx, sn } = article
  const texts = [biz, mid, idx, sn].every((value) => typeof value === 'string')
  return texts ? wechatArticleUrl({ biz, mid, idx, sn } as WechatArticle) : undefined
}
