import { asReferences, distinctLinks } from '../answers/distinct-links.ts'
import { ENGINE_TARGETS } from '../catalogue/engine-catalogue.ts'
import { engineFail, failIfCancelled } from '../engine-failure.ts'
import type { AnswerRead, AnswerRow, PageState } from '../page-contract.ts'
import { latestAnswer } from '../proofs/conversation.ts'
import type { EngineChat } from '../window/engine-chat.ts'
import type { Answered, RecoverOptions } from '../window/engine-window-types.ts'
import { timingWith } from './asking.ts'
import {
  parseTarget,
  replaceTemporaryTarget,
  type Recovering,
  type RecoveryTarget,
} from './recovery-target.ts'
import {
  failForFailedRequest,
  failUnlessUsable,
  isWritten,
  SettlingAnswer,
} from './settling-answer.ts'

const RECOVERY_LIMIT_MS = 15_000

/** Reads the answer to a question that was sent before. It neither types nor submits anything. */
export async function recoverAnswer(
  chat: EngineChat,
  question: string,
  options: RecoverOptions,
): Promise<Answered> {
  const proven = parseTarget(chat, question, options)
  const timing = timingWith({ ...chat.runtime.timing, timeoutMs: RECOVERY_LIMIT_MS }, options)
  const recovering = { ...options, chat, question, timing }
  chat.trace.stage = 'answer'
  try {
    const target = proven.temporary
      ? await replaceTemporaryTarget(recovering, proven.temporary)
      : proven
    return await new Recovery(recovering, target).run()
  } catch (error) {
    failIfCancelled(options.signal)
    throw await chat.trace.failure(error)
  }
}

class Recovery {
  private readonly recovering: Recovering
  private readonly target: RecoveryTarget
  private readonly answer: SettlingAnswer
  private hasReopened = false
  private hasFoundAnswer = false
  private deadline = 0
  private last: { page?: PageState; read?: AnswerRead } = {}

  constructor(recovering: Recovering, target: RecoveryTarget) {
    this.recovering = recovering
    this.target = target
    this.answer = new SettlingAnswer(recovering.chat, recovering.timing.settleMs)
  }

  async run(): Promise<Answered> {
    const { chat, timing, signal } = this.recovering
    this.renewDeadline()
    while (Date.now() < this.deadline) {
      failIfCancelled(signal)
      const page = await chat.probePage()
      this.last = { page }
      if (await this.reopenLostDeepLink(page)) {
        this.renewDeadline()
      } else {
        const answered = await this.poll(page)
        if (answered) return answered
      }
      await chat.browser.pause(timing.pollMs)
    }
    return this.failUnanswered()
  }

  private renewDeadline(): void {
    this.deadline = Date.now() + this.recovering.timing.timeoutMs
  }

  /** Once only, and only to the proven address. */
  private async reopenLostDeepLink(page: PageState): Promise<boolean> {
    const { chat } = this.recovering
    const { url } = this.target
    if (this.hasReopened || !ENGINE_TARGETS[chat.setup.engine].losesDeepLinks) return false
    const isAtHome = page.url !== url && /^\/chat\/?$/u.test(new URL(page.url).pathname)
    const isUsable = page.composer && !page.challenge && !page.loginRequired
    if (!isAtHome || !isUsable) return false
    const snapshot = await chat.snapshot()
    this.last.page = snapshot.page
    if (!snapshot.loggedIn) return false
    this.hasReopened = true
    chat.trace.note({ recoveryNavigationRetries: 1 })
    await chat.browser.load(url)
    return true
  }

  private async poll(page: PageState): Promise<Answered | undefined> {
    const { chat, question } = this.recovering
    const { target, answer } = this
    if (page.challenge)
      engineFail('ENGINE_VERIFICATION_REQUIRED', '原验证窗口已保留，请完成验证；其他任务继续')
    if (page.requestFailed && page.url === target.url) failForFailedRequest()

    const read = await chat.read(question)
    this.last.read = read
    answer.note(read)
    chat.trace.note({
      conversationMatches: read.url === target.url,
      expectedTurnCount: target.turnCount,
    })
    const row = read.answers.at(-1)
    if (!(await this.isProven(read)) || !row?.answer) {
      answer.restart()
      return undefined
    }
    // What a slow page leaves of the time is too short for an excuse to settle.
    if (!this.hasFoundAnswer) this.renewDeadline()
    this.hasFoundAnswer = true
    answer.gatherProcess(read)
    return answer.hasSettled(row.answer, { wasSeenWriting: true })
      ? this.collect(read.url, row)
      : undefined
  }

  /** A question that the user has put since would make the latest answer another one's. */
  private async isProven(read: AnswerRead): Promise<boolean> {
    const { chat, question } = this.recovering
    const latestUserMatches =
      read.latestUserMatches ??
      (await chat.probe('latestUserMatches', chat.runtime.selectors.user, question)) === true
    chat.trace.note({ latestUserMatches })
    return (
      latestUserMatches && isWritten(read) && this.target.matches({ ...read, latestUserMatches })
    )
  }

  private async collect(shownUrl: string, row: AnswerRow): Promise<Answered> {
    const { chat, question, timing, brandName } = this.recovering
    const { target, answer } = this
    failUnlessUsable(row)
    const sources = await answer.openSources(question, timing.pollMs)
    const final = await chat.read(question)
    if (!(await this.isProven(final)) || latestAnswer(final) !== row.answer) {
      engineFail('MONITOR_EVIDENCE_CONFLICT', '补采时原回答已变化')
    }
    answer.gatherProcess(final)
    const { loggedIn, state } = await chat.snapshot()
    if (!loggedIn) engineFail('ENGINE_LOGIN_REQUIRED', '原会话需要登录或验证，未重复提问')

    const engineUrl = target.isCompleted ? target.url : shownUrl
    const references = distinctLinks([...answer.references, ...asReferences(sources, 'search')])
    return {
      observation: await answer.observation({ engineUrl, row, sources, references, brandName }),
      state,
    }
  }

  private failUnanswered(): never {
    const { page, read } = this.last
    if (page?.challenge)
      engineFail('ENGINE_VERIFICATION_REQUIRED', '原会话需要人工验证，请打开引擎窗口处理')
    if (page?.loginRequired)
      engineFail('ENGINE_LOGIN_REQUIRED', '原会话需要重新登录，已有回答记录保留')
    if (this.isLostToChallenge()) {
      engineFail(
        'ENGINE_ORIGINAL_CONVERSATION_MISSING',
        '原验证会话未保留可核验回答，已停止自动续查；没有重新提问',
      )
    }
    if (read && read.url !== this.target.url) {
      engineFail(
        'ENGINE_RECOVERY_PENDING',
        '原会话已跳转到其他页面，尚未找到原回答；稍后继续核验，不会重新提问',
      )
    }
    engineFail('ENGINE_RECOVERY_PENDING', '原会话回答尚未核验，稍后自动续查，未重新提问')
  }

  /** Signed in, and sent to an empty chat home for the second time: there is nothing to wait for. */
  private isLostToChallenge(): boolean {
    const { page, read } = this.last
    const { homesAfterLostChallenge: homes = [] } =
      ENGINE_TARGETS[this.recovering.chat.setup.engine]
    if (!this.target.pendingVerification || !this.hasReopened || !page || !read) return false
    return (
      page.identity &&
      page.composer &&
      read.answers.length === 0 &&
      !read.userSeen &&
      homes.includes(read.url)
    )
  }
}
