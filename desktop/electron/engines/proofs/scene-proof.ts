import type { EngineKey } from '#bridge/platforms.ts'
import { isRecord, isWhole } from '#bridge/shapes.ts'
import { membersOf } from '../../core/foreign-data.ts'
import { engineId } from '../catalogue/engine-catalogue.ts'
import { engineFail } from '../engine-failure.ts'
import type { AnswerRead } from '../page-contract.ts'
import {
  conversationProof,
  isConversationAddress,
  latestAnswer,
  provesConversation,
  type ConversationProof,
} from './conversation.ts'

/** Finds the conversation of a failed run again by the scene that its diagnostics uploaded. */
export interface SceneRecoveryProof extends ConversationProof {
  kind: 'diagnostic-scene'
  sceneId: string
  sourceRunId: string
  turnCount: number
  /** The scene shows a challenge before any answer. */
  pendingVerification?: true
}

/** What a scene is compared with of a run's record. */
export interface FailedRun {
  jobId: string
  job?: { question: string }
  run?: { id: string; createdAt?: string }
  attemptedEngines?: readonly string[]
  results?: readonly { engine: string; error?: string }[]
}

type Members = Record<string, unknown>

const MAX_TURNS = 200

/** `sceneLog` is the service's error-log record of that id. */
export function sceneRecoveryProof(
  ownerId: string,
  record: FailedRun,
  sceneId: string,
  sceneLog: unknown,
): SceneRecoveryProof {
  const log = membersOf(sceneLog)
  const event = eventOf(log)
  const { engine, url } = event
  const { job, run } = record
  const turn = expectedTurn(event)
  const isOwnLog =
    log.id === sceneId &&
    log.userId === ownerId &&
    Boolean(log.loginDeviceId) &&
    log.source === 'desktop' &&
    Date.parse(String(log.createdAt)) >= Date.parse(run?.createdAt ?? '')
  const isOwnScene = isOwnLog && showsFailure(event, record) && engineId(engine)
  if (!job || !run || !turn || !isOwnScene || !isConversationAddress(engine, url)) {
    engineFail('MONITOR_RECOVERY_REQUIRED', '现场不属于本次失败提问，未重新提问')
  }
  return {
    ...conversationProof(engine, job.question, url),
    kind: 'diagnostic-scene',
    sceneId,
    sourceRunId: run.id,
    ...turn,
  }
}

export function validateSceneRecoveryProof(
  engine: EngineKey,
  question: string,
  proof: unknown,
): SceneRecoveryProof {
  const isId = (id: unknown) => typeof id === 'string' && /^[\da-f-]{36}$/iu.test(id)
  const isValid =
    provesConversation(engine, question, proof) &&
    proof.kind === 'diagnostic-scene' &&
    isId(proof.sceneId) &&
    isId(proof.sourceRunId) &&
    isWhole(proof.turnCount, 1, MAX_TURNS) &&
    (proof.pendingVerification === undefined ||
      (proof.pendingVerification === true && proof.turnCount === 1))
  if (!isValid) engineFail('MONITOR_RECOVERY_REQUIRED', '原现场核验凭证无效')
  return proof as unknown as SceneRecoveryProof
}

export function sceneRecoveryMatches(proof: SceneRecoveryProof, read: AnswerRead): boolean {
  return (
    Boolean(latestAnswer(read)) &&
    read.url === proof.url &&
    read.userSeen &&
    read.latestUserMatches === true &&
    read.turnCount === proof.turnCount
  )
}

function eventOf({ logContent }: Members): Members {
  try {
    const content: unknown = JSON.parse(String(logContent))
    return isRecord(content) && isRecord(content.event) ? content.event : {}
  } catch {
    return {}
  }
}

function showsFailure(
  event: Members,
  { jobId, run, attemptedEngines = [], results = [] }: FailedRun,
): boolean {
  return (
    event.channel === 'monitor' &&
    event.code === 'MONITOR_SCENE_SNAPSHOT' &&
    event.monitorStage === 'answer' &&
    event.jobId === jobId &&
    event.runId === run?.id &&
    attemptedEngines.some((engine) => engine === event.engine) &&
    results.some(({ engine, error }) => engine === event.engine && Boolean(error))
  )
}

function expectedTurn(
  event: Members,
): Pick<SceneRecoveryProof, 'turnCount' | 'pendingVerification'> | undefined {
  const { answerCount = 0, candidateChars = 0 } = event
  const isChallenge =
    event.captureTriggerCode === 'ENGINE_VERIFICATION_REQUIRED' &&
    event.challenge === true &&
    event.loginRequired === false
  if (isChallenge && answerCount === 0 && candidateChars === 0)
    return { turnCount: 1, pendingVerification: true }
  return isWhole(answerCount, 1, MAX_TURNS) && isWhole(candidateChars, 1)
    ? { turnCount: answerCount }
    : undefined
}
