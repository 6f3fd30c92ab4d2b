import { isSha256 } from '#bridge/identifiers.ts'
import type { EngineKey } from '#bridge/platforms.ts'
import { isWhole } from '#bridge/shapes.ts'
import { membersOf } from '../../core/foreign-data.ts'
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
} from '../../diagnostics/events/value-readers.ts'
import { isTimeText } from '../../packs/page-pack-codec.ts'
import { engineId, engineNavigation } from '../catalogue/engine-catalogue.ts'

const COUNTERS = [
  'historyCandidates',
  'historyMatches',
  'answerCount',
  'candidateChars',
  'expectedTurnCount',
  'recoveryNavigationRetries',
  'loadAttempt',
  'elapsedMs',
  'pollCount',
  'cookieCount',
  'retainedCookieCount',
  'parentDomainCookieCount',
  'partitionedCookieCount',
]

const FLAGS = [
  'historyReadMatches',
  'historyLatestUserMatches',
  'historyStreaming',
  'historyAnswerMatches',
  'historyTimeMatches',
  'recoveryRebound',
  'conversationMatches',
  'userSeen',
  'latestUserMatches',
  'inputEmpty',
  'finished',
  'streaming',
  'loginRequired',
  'challenge',
  'requestFailed',
  'identity',
  'composer',
  'windowClosed',
  'pageLoading',
  'mainFrameLoading',
  'usedSavedSession',
]

const READERS: Record<string, ValueReader> = {
  ...each(
    ['jobId', 'runId', 'operationId'],
    accepted((id) => readIdentifier(id) !== undefined),
  ),
  monitorStage: word([
    'opening',
    'restore-cookies',
    'restore-storage',
    'navigation',
    'inspect',
    'submit',
    'answer',
    'return',
  ]),
  evaluationStage: word([
    'login-probe',
    'storage',
    'answer-read',
    'answer-expand',
    'answer-sources',
    'focus-composer',
    'composer-read',
    'submit',
    'host-probe',
  ]),
  ...each(COUNTERS, whole(0, 86_400_000)),
  ...each(FLAGS, flag),
  answeredAt: (time) => (isTimeText(time) ? new Date(time).toISOString() : undefined),
  networkCode: form(/^ERR_[A-Z_]{1,60}$/u),
  restoreReason: word([
    'COOKIE_HTTP_ONLY_CONFLICT',
    'COOKIE_RESTORE_REJECTED',
    'SESSION_RESTORE_REJECTED',
  ]),
}

/**
 * All of monitoring that may leave the computer in a report: no question, answer, login or query is
 * among it. Null without an engine.
 */
export function safeMonitorDiagnostic(
  input: Record<string, unknown> = {},
): Record<string, unknown> | null {
  const { engine } = input
  if (!engineId(engine)) return null
  const address = (reduce: (url: URL) => string) => (value: unknown) =>
    engineNavigation(engine, value) ? reduce(new URL(value as string)) : undefined
  const details = pick(input, {
    ...READERS,
    ...each(
      ['url', 'recoveryUrl'],
      address(({ origin, pathname }) => origin + pathname.slice(0, 1000)),
    ),
    ...each(
      ['requestedOrigin', 'restoredOrigin'],
      address(({ origin }) => origin),
    ),
    monitorScripts: (scripts) => readScripts(engine, scripts),
  })
  return { engine, ...details }
}

function readScripts(engine: EngineKey, scripts: unknown): unknown {
  const { platformKey, contract, source, sequence, sha256 } = membersOf(scripts)
  if (platformKey !== engine || !isWhole(contract, 1) || !isWhole(sequence, 0)) return undefined
  const identity = { platformKey, contract, source, sequence }
  if (source === 'pack' && isSha256(sha256)) return { ...identity, sha256 }
  return source === 'builtin' ? identity : undefined
}
