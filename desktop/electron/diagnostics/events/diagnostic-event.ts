import { SCRIPT_FAILURES } from '#bridge/diagnostics-channel.ts'
import { PLATFORM_KEYS } from '#bridge/platforms.ts'
import { isPastSubmitBoundary, PUBLISHING_PHASES } from '#bridge/publishing-snapshot.ts'
import { isRecord, oneOf } from '#bridge/shapes.ts'
import { readDetails, type DetailFilters } from './diagnostic-details.ts'
import { ACTIONS, STAGES } from './diagnostic-words.ts'
import { isFailureCode, publishingFailureCode } from './failure-code.ts'
import { form, pick, readIdentifier, whole, word } from './value-readers.ts'

/**
 * The only shape in which a failure or an observation leaves the computer by itself. Its order of
 * members is fixed, since equal reports are known by their text.
 */
export interface DiagnosticEvent {
  kind: 'publishing' | 'operation' | 'transport' | 'renderer' | 'lifecycle'
  code: string
  channel?: string
  action?: string
  taskId?: string
  platformKey?: string
  attempt?: number
  stage?: string
  pageBundle?: BundleReference
  /** The details, each a word, a number, a flag or an identifier of its own list. */
  [detail: string]: unknown
}

/** Names a page bundle. Its content travels by itself. */
export interface BundleReference {
  schema: 1 | 2
  sha256: string
  rawBytes: number
}

/**
 * Builds a record from the members of an input that are known to be harmless, and from nothing else.
 * Null for an input that tells of nothing we know.
 */
export function diagnosticEvent(
  input: unknown,
  filters: DetailFilters = {},
): DiagnosticEvent | null {
  if (!isRecord(input) || typeof input.kind !== 'string') return null
  const { kind } = input
  const members = Object.hasOwn(KINDS, kind) && KINDS[kind]?.(input)
  if (!members) return null
  const details = isRecord(input.details) ? input.details : input
  return readDetails({ kind, ...members }, details, filters) as DiagnosticEvent
}

type Members = Record<string, unknown>

const isChannel = oneOf(['publishing', 'monitor', 'platform-auth', 'probe'])
const isAction = oneOf(ACTIONS)
const isTransportCode = oneOf(['HTTP_SERVER_ERROR', 'NETWORK_TIMEOUT', 'NETWORK_FAILURE'])
const isLifecycleCode = oneOf([
  'RENDERER_PROCESS_GONE',
  'PRELOAD_ERROR',
  'UNRESPONSIVE',
  'HOST_EXCEPTION',
])
const isScriptFailure = oneOf(SCRIPT_FAILURES)
const isScriptFailureSource = oneOf(['window-error', 'unhandled-rejection', 'console-error'])

const HOST_ROUTES =
  /^\/api\/(?:auth\/me|desktop\/publish-queue\/:id\/(?:claim|fail|progress|submit|complete|cancel)|desktop\/publish-tasks|platform-accounts)$/u
const CONSOLE_ROUTES =
  /^\/api\/(?:articles|keywords|knowledge|commands|albums|publish-tasks|monitor-tasks|error-logs)(?:\/:id)?$/u

/** The members that make a record of each kind, or undefined when a necessary one is missing. */
const KINDS: Readonly<Record<string, (input: Members) => Members | undefined>> = {
  publishing(input) {
    const attempt = pick(input, {
      taskId: readIdentifier,
      platformKey: word(PLATFORM_KEYS),
      attempt: whole(1, 1_000_000),
      stage: word(STAGES),
    })
    if (Object.keys(attempt).length < 4) return undefined
    const code = publishingFailureCode(input)
    const progress = pick(input, { platformStage: word(STAGES), phase: word(PUBLISHING_PHASES) })
    return { ...attempt, code, ...progress, outcome: publishingOutcome(code, progress.phase) }
  },

  operation({ channel, action, code }) {
    if (!isChannel(channel) || !isFailureCode(code)) return undefined
    return { channel, action: isAction(action) ? action : 'operation', code }
  },

  transport(input) {
    const { channel, action, code, path } = input
    if (!isChannel(channel) || !isTransportCode(code)) return undefined
    return {
      channel,
      action: isAction(action) ? action : 'operation',
      code,
      ...pick(input, { status: whole(500, 599) }),
      path: knownPath(path, HOST_ROUTES),
    }
  },

  renderer(input) {
    const { code, source, path } = input
    const stalled = code === 'REQUEST_STALLED' && source === 'api-stalled'
    if (!stalled && !(isScriptFailure(code) && isScriptFailureSource(source))) return undefined
    return {
      code,
      source,
      ...(stalled && {
        path: knownPath(path, HOST_ROUTES, CONSOLE_ROUTES),
        ...pick(input, { method: word(['GET', 'POST', 'PUT', 'PATCH', 'DELETE']) }),
      }),
      ...pick(input, {
        asset: form(/^\/assets\/[\w-]{1,100}\.js$/u),
        line: whole(0, 10_000_000),
        column: whole(0, 10_000_000),
      }),
    }
  },

  lifecycle(input) {
    const { code } = input
    if (!isLifecycleCode(code)) return undefined
    return {
      code,
      ...pick(input, {
        exitCode: whole(-2_147_483_648, 2_147_483_648),
        failure: word(SCRIPT_FAILURES),
        line: whole(0, 10_000_000),
        column: whole(0, 10_000_000),
      }),
    }
  },
}

function knownPath(path: unknown, ...routes: RegExp[]): string {
  return typeof path === 'string' && routes.some((route) => route.test(path)) ? path : '/api/:route'
}

const MISSING_REQUIREMENT =
  /_(?:REALNAME|FORMAL_MEMBERSHIP|PHONE|LOGIN|ACCOUNT_REVIEW|ACCOUNT_SETUP)_REQUIRED$/u

function publishingOutcome(code: string, phase: unknown): string {
  if (MISSING_REQUIREMENT.test(code)) return 'eligibility'
  return code.endsWith('_WINDOW_CLOSED') || isPastSubmitBoundary(phase)
    ? 'needs-verification'
    : 'failure'
}
