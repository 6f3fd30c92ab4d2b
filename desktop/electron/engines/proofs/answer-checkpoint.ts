import { isSha256 } from '#bridge/identifiers.ts'
import type { EngineKey } from '#bridge/platforms.ts'
import { isWhole } from '#bridge/shapes.ts'
import { sha256 } from '../../core/digest.ts'
import { engineFail } from '../engine-failure.ts'
import type { AnswerRead, PageState } from '../page-contract.ts'
import {
  conversationProof,
  isAtConversation,
  isConversationAddress,
  latestAnswer,
  provesConversation,
  type ConversationProof,
} from './conversation.ts'

/** Where a question was sent and which turn answers it, so that it never has to be asked again. */
export interface AnswerCheckpoint extends ConversationProof {
  /** The answers that stood in the conversation before the question. */
  baselineCount: number
  baselineHashes: string[]
  turnCount: number
  createdAt: string
  /** A challenge covered the page before the answer began. */
  pendingVerification?: true
  /** The saved conversations that resembled the question before it was sent, so none is its own. */
  savedBefore?: string[]
  /** The temporary address that the history has replaced. */
  recoveredFrom?: string
  platformAnsweredAt?: string
  /** With it, only exactly this answer is accepted. */
  recoveredAnswerHash?: string
}

/** What the page showed before a question was sent. */
export type Baseline = AnswerRead & Pick<AnswerCheckpoint, 'savedBefore'>

const MAX_BASELINE_HASHES = 200

/** Null until the question and a new turn stand under an address of their own. */
export function answerCheckpoint(
  engine: EngineKey,
  question: string,
  baseline: AnswerRead,
  observed: AnswerRead,
): AnswerCheckpoint | null {
  const { userSeen, turnCount } = observed
  const hasNewTurn = userSeen && turnCount > baseline.turnCount
  if (!hasNewTurn || !isConversationAddress(engine, observed.url)) return null
  const { href } = new URL(observed.url)
  if (URL.canParse(baseline.url) && new URL(baseline.url).href === href) return null
  return checkpointAfter(baseline, conversationProof(engine, question, href), turnCount)
}

/**
 * For a conversation that shows no turn yet, since a challenge hides it or the request has failed. Null
 * unless its address is known.
 */
export function verificationCheckpoint(
  engine: EngineKey,
  question: string,
  baseline: Baseline,
  page: PageState,
): AnswerCheckpoint | null {
  const isHeldUp = page.challenge || page.requestFailed
  if (!isHeldUp || !isConversationAddress(engine, page.url)) return null
  const conversation = conversationProof(engine, question, page.url)
  return {
    ...checkpointAfter(baseline, conversation, baseline.turnCount + 1),
    ...(page.challenge && { pendingVerification: true }),
    savedBefore: baseline.savedBefore,
  }
}

export function validateAnswerCheckpoint(
  engine: EngineKey,
  question: string,
  checkpoint: unknown,
): AnswerCheckpoint {
  const isValid =
    provesConversation(engine, question, checkpoint) &&
    isWhole(checkpoint.baselineCount, 0) &&
    Array.isArray(checkpoint.baselineHashes) &&
    checkpoint.baselineHashes.length <= MAX_BASELINE_HASHES &&
    checkpoint.baselineHashes.every(isSha256) &&
    isWhole(checkpoint.turnCount, 1) &&
    (checkpoint.savedBefore === undefined || Array.isArray(checkpoint.savedBefore)) &&
    (checkpoint.recoveredAnswerHash === undefined || isSha256(checkpoint.recoveredAnswerHash))
  if (!isValid) engineFail('MONITOR_RECOVERY_REQUIRED', '缺少可核验的原会话检查点，未重新提问')
  return checkpoint as unknown as AnswerCheckpoint
}

export function recoveredAnswerMatches(checkpoint: AnswerCheckpoint, read: AnswerRead): boolean {
  const answer = latestAnswer(read)
  if (answer === undefined) return false
  const hash = sha256(answer)
  const isNew =
    read.answers.length > checkpoint.baselineCount || !checkpoint.baselineHashes.includes(hash)
  return (
    isAtConversation(checkpoint, read.url) &&
    read.userSeen &&
    read.turnCount === checkpoint.turnCount &&
    isNew &&
    (checkpoint.recoveredAnswerHash ?? hash) === hash
  )
}

function checkpointAfter(
  { answers }: AnswerRead,
  conversation: ConversationProof,
  turnCount: number,
): AnswerCheckpoint {
  return {
    ...conversation,
    baselineCount: answers.length,
    baselineHashes: answers.slice(-MAX_BASELINE_HASHES).map(({ answer }) => sha256(answer)),
    turnCount,
    createdAt: new Date().toISOString(),
  }
}
