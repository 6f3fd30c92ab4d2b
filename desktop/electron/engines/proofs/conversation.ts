import type { EngineKey } from '#bridge/platforms.ts'
import { isRecord } from '#bridge/shapes.ts'
import { sha256 } from '../../core/digest.ts'
import { ENGINE_TARGETS, isEnginePage } from '../catalogue/engine-catalogue.ts'
import type { AnswerRead } from '../page-contract.ts'

/** What every proof says: in which conversation which question was asked. */
export interface ConversationProof {
  version: 1
  engine: EngineKey
  questionHash: string
  url: string
}

const LOGIN_SEGMENT = /\/(?:log[-_]?in|sign[-_]?in|auth|passport)(?:\/|$)/iu
const START_PATHS = ['/', '/chat', '/chat/', '/home', '/home/']
const CONVERSATION_PARAMETER = /^(?:chat|conversation|session)_?id$/iu

/** Whether an address opens one particular conversation again. */
export function isConversationAddress(engine: unknown, address: unknown): address is string {
  if (!isEnginePage(engine, address)) return false
  const { pathname, searchParams } = new URL(address)
  if (LOGIN_SEGMENT.test(pathname)) return false
  return (
    !START_PATHS.includes(pathname) ||
    [...searchParams].some(
      ([name, value]) => CONVERSATION_PARAMETER.test(name) && value.length >= 4,
    )
  )
}

export function conversationProof(
  engine: EngineKey,
  question: string,
  url: string,
): ConversationProof {
  return { version: 1, engine, questionHash: questionHash(question), url }
}

export function provesConversation(
  engine: EngineKey,
  question: string,
  proof: unknown,
): proof is ConversationProof & Record<string, unknown> {
  return (
    isRecord(proof) &&
    proof.version === 1 &&
    proof.engine === engine &&
    proof.questionHash === questionHash(question) &&
    isConversationAddress(engine, proof.url)
  )
}

/** Whether a page is at a proof's address. Wenxin may drop a parameter when it opens one again. */
export function isAtConversation(
  { engine, url }: Pick<ConversationProof, 'engine' | 'url'>,
  address: string,
): boolean {
  if (!URL.canParse(address) || !URL.canParse(url)) return false
  const { plainAddress = (given) => given } = ENGINE_TARGETS[engine]
  return plainAddress(new URL(address)).href === plainAddress(new URL(url)).href
}

export function latestAnswer(read: AnswerRead): string | undefined {
  return read.answers.at(-1)?.answer
}

function questionHash(question: string): string {
  return sha256(question.trim())
}
