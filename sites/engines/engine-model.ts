import { randomInt, randomUUID } from 'node:crypto'
import { PlatformModel, type Login, type MediaAccount } from '../platform-model.ts'
import {
  CHAT_CLUTTER,
  type ChatClutter,
  type Line,
  type Reply,
  type Sending,
  type Trouble,
  type TurnView,
} from './chat-contract.ts'
import { composeReply, EXCUSE, LIMIT, QUEUE, WITHDRAWAL } from './replies.ts'

const STEP_MS = 200
const REASONING_STEPS = 2
const WRITING_STEPS = 6
const QUEUE_MS = 5000

const OLD_QUESTIONS = ['登录净水器App收不到验证码怎么办？', '滤芯上的码要用哪个程序扫码？']
const OLD_MS = 40 * 24 * 60 * 60 * 1000

export interface Turn {
  readonly id: string
  readonly conversationId: string
  readonly question: string
  readonly reply: Reply
  /** What keeps the reply from coming to its end. */
  obstacle?: 'captcha' | 'endless' | 'failed' | 'limited' | 'withdrawn'
  startedAt: number
}

export interface Conversation {
  readonly id: string
  readonly accountId: string
  readonly turns: Turn[]
}

/** What an engine knows, apart from its pages. Accounts and logins are like a platform's. */
export class EngineModel extends PlatformModel {
  readonly troubles = new Set<Trouble>()
  readonly clutter = new Set<ChatClutter>(CHAT_CLUTTER)
  /** Every question that has arrived, oldest first. */
  readonly sends: Turn[] = []
  /** Takes the place of what the engine would say, as for an answer of the greatest length. */
  says: Partial<Reply> = {}
  /** In the middle of its reasoning the engine reads web pages for so long, without a word. */
  pauseMs = 0

  private readonly conversations: Conversation[] = []
  /** The accounts that have their old conversations. */
  private readonly settled = new Set<MediaAccount>()
  private readonly firstWay: number

  /** Engines with different `firstWay` answer one question differently. */
  constructor(clock: () => number = Date.now, firstWay = 0) {
    super(clock)
    this.firstWay = firstWay
  }

  sendsOf(question: string): Turn[] {
    return this.sends.filter((turn) => turn.question === question)
  }

  /** When the reply's last word is written, if nothing stands in its way. */
  endOf({ startedAt }: Turn): number {
    return startedAt + (REASONING_STEPS + WRITING_STEPS) * STEP_MS + this.pauseMs
  }

  /** The engine is itself again: no more troubles, and what was held up gets written. */
  recover(): void {
    this.troubles.clear()
    this.release('captcha')
    this.release('endless')
  }

  /** As if nobody had asked anything of late. Logins stay. */
  forgetConversations(): void {
    this.conversations.length = 0
    this.settled.clear()
    this.sends.length = 0
  }

  passChallenge(): void {
    this.troubles.delete('captcha-on-opening')
    this.troubles.delete('captcha-on-sending')
    this.release('captcha')
  }

  historyOf({ account }: Login): Conversation[] {
    if (this.clutter.has('old-conversations') && !this.settled.has(account)) {
      this.conversations.push(...OLD_QUESTIONS.map((question) => this.longAgo(account, question)))
      this.settled.add(account)
    }
    return this.conversations.filter(({ accountId }) => accountId === account.id).toReversed()
  }

  findConversation(login: Login, id: string | undefined): Conversation | undefined {
    return this.historyOf(login).find((conversation) => conversation.id === id)
  }

  take(login: Login, { question, conversationId }: Sending): Conversation {
    let conversation = this.findConversation(login, conversationId)
    if (!conversation) {
      conversation = newConversation(login.account)
      this.conversations.push(conversation)
    }
    const reply = { ...composeReply(question, this.firstWay + this.sends.length), ...this.says }
    const isLate = this.troubles.has('restores-late') || this.troubles.has('queued-first')
    const queueMs = isLate ? QUEUE_MS : 0
    const turn = newTurn(conversation, question, reply, this.clock() + queueMs)
    turn.obstacle = this.nextObstacle()
    conversation.turns.push(turn)
    this.sends.push(turn)
    return conversation
  }

  /** The reasoning comes first, then the search, then the answer line by line. */
  view(turn: Turn): TurnView {
    const { id, question, reply, obstacle, startedAt } = turn
    const stopped = obstacle === 'captcha' || obstacle === 'failed' || obstacle === 'limited'
    const elapsed = Math.max(0, this.clock() - startedAt)
    const paused = Math.min(Math.max(0, elapsed - STEP_MS), this.pauseMs)
    const steps = stopped ? 0 : Math.floor((elapsed - paused) / STEP_MS)
    const written = Math.max(0, steps - REASONING_STEPS) / WRITING_STEPS
    const share = obstacle === 'endless' ? Math.min(written, 0.5) : written
    const isQueued = this.troubles.has('queued-first') && elapsed === 0
    return {
      id,
      question,
      state: stateOf(turn, share),
      answeredAt: new Date(startedAt).toISOString(),
      reasoning: reply.reasoning.slice(0, (reply.reasoning.length * steps) / REASONING_STEPS),
      keywords: steps >= REASONING_STEPS ? reply.keywords : [],
      sources: steps >= REASONING_STEPS ? reply.sources : [],
      lines: isQueued
        ? [QUEUE]
        : (noticeOf(turn, share) ?? reply.lines.slice(0, reply.lines.length * share)),
    }
  }

  private longAgo(account: MediaAccount, question: string): Conversation {
    const conversation = newConversation(account)
    const reply = composeReply(question, this.firstWay)
    conversation.turns.push(newTurn(conversation, question, reply, this.clock() - OLD_MS))
    return conversation
  }

  private nextObstacle(): Turn['obstacle'] {
    if (this.troubles.has('captcha-on-sending')) return 'captcha'
    if (this.troubles.delete('failed-request')) return 'failed'
    if (this.troubles.delete('limit-reached')) return 'limited'
    if (this.troubles.delete('answer-withdrawn')) return 'withdrawn'
    return this.troubles.has('endless-answer') ? 'endless' : undefined
  }

  private release(obstacle: Turn['obstacle']): void {
    for (const turn of this.sends.filter((sent) => sent.obstacle === obstacle)) {
      turn.obstacle = undefined
      if (obstacle === 'captcha') turn.startedAt = this.clock()
    }
  }
}

function newConversation(account: MediaAccount): Conversation {
  return { id: String(randomInt(1e13, 1e14)), accountId: account.id, turns: [] }
}

function newTurn({ id }: Conversation, question: string, reply: Reply, startedAt: number): Turn {
  return { id: randomUUID(), conversationId: id, question, reply, startedAt }
}

/** What stands in the answer's place. Half of it may have stood there before. */
function noticeOf({ obstacle }: Turn, share: number): Line[] | undefined {
  if (obstacle === 'failed') return [EXCUSE]
  if (obstacle === 'limited') return [LIMIT]
  return obstacle === 'withdrawn' && share > 0.5 ? [WITHDRAWAL] : undefined
}

function stateOf(turn: Turn, share: number): TurnView['state'] {
  if (turn.obstacle === 'captcha') return 'challenged'
  if (turn.obstacle === 'failed') return 'failed'
  if (noticeOf(turn, share)) return 'refused'
  return share >= 1 ? 'done' : 'writing'
}
