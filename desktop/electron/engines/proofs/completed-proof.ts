import { isSha256 } from '#bridge/identifiers.ts'
import type { EngineKey } from '#bridge/platforms.ts'
import { sha256 } from '../../core/digest.ts'
import { hasWords, membersOf } from '../../core/foreign-data.ts'
import { engineFail } from '../engine-failure.ts'
import type { AnswerRead } from '../page-contract.ts'
import {
  conversationProof,
  isAtConversation,
  isConversationAddress,
  latestAnswer,
  provesConversation,
  type ConversationProof,
} from './conversation.ts'

/** Names an answer that the service has accepted. It only allows to collect its evidence again. */
export interface CompletedAnswerProof extends ConversationProof {
  kind: 'completed-evidence'
  answerHash: string
}

/** `result` is what the run returned for the engine. */
export function completedAnswerProof(
  engine: EngineKey,
  question: unknown,
  result: unknown,
): CompletedAnswerProof {
  const row = membersOf(result)
  const { answer, engineUrl } = row
  const isAnswer = row.engine === engine && !row.error && hasWords(answer)
  if (!hasWords(question) || !isAnswer || !isConversationAddress(engine, engineUrl)) {
    engineFail('MONITOR_RECOVERY_REQUIRED', '缺少原成功回答或原会话地址，未重新提问')
  }
  return {
    ...conversationProof(engine, question, engineUrl),
    kind: 'completed-evidence',
    answerHash: sha256(answer),
  }
}

export function validateCompletedAnswerProof(
  engine: EngineKey,
  question: string,
  proof: unknown,
): CompletedAnswerProof {
  const isValid =
    provesConversation(engine, question, proof) &&
    proof.kind === 'completed-evidence' &&
    isSha256(proof.answerHash)
  if (!isValid) engineFail('MONITOR_RECOVERY_REQUIRED', '原成功回答核验凭证无效')
  return proof as unknown as CompletedAnswerProof
}

export function completedAnswerMatches(proof: CompletedAnswerProof, read: AnswerRead): boolean {
  const answer = latestAnswer(read)
  return (
    answer !== undefined &&
    isAtConversation(proof, read.url) &&
    read.userSeen &&
    sha256(answer) === proof.answerHash
  )
}
