import { engineFail, failIfCancelled } from '../engine-failure.ts'
import type { EngineAssistance } from '../window/engine-assistance.ts'
import type { EngineChat } from '../window/engine-chat.ts'
import type { Answered, AskOptions } from '../window/engine-window-types.ts'
import { awaitAnswer } from './answer-wait.ts'
import { consult, timingWith, type Asking } from './asking.ts'
import { awaitLogin } from './login-wait.ts'
import { typeQuestion } from './typing.ts'

const MAX_QUESTION_CHARS = 2000

/**
 * The only road on which anything is typed or sent. Every question costs the user money: it is
 * submitted at most once, and only after the caller has made its intent durable.
 */
export async function askQuestion(
  chat: EngineChat,
  assistance: EngineAssistance | undefined,
  question: string,
  options: AskOptions,
): Promise<Answered> {
  if (typeof question !== 'string' || !question.trim() || question.length > MAX_QUESTION_CHARS) {
    engineFail('ENGINE_QUESTION_INVALID', '提问词无效')
  }
  const { signal, brandName, beforeSubmit, onCheckpoint } = options
  const timing = timingWith(chat.runtime.timing, options)
  const asking = { chat, assistance, question, brandName, onCheckpoint, timing }
  const { browser, trace } = chat
  // Cancelling closes the window, and every step below begins by testing that it is open.
  const cancel = () => browser.destroy()
  signal?.addEventListener('abort', cancel)
  try {
    failIfCancelled(signal)
    trace.process = undefined
    await awaitLogin(asking)
    const baseline = await chat.read(question)
    await typeQuestion(asking)
    // The side bar fills some time after the page.
    const savedBefore = (await chat.history(question))?.urls
    await beforeSubmit?.()
    browser.check()

    // Up to here all is safe to repeat. From here on the question may have been sent.
    trace.stage = 'submit'
    chat.submittedBaseline = baseline
    await submitOnce(asking)
    return await awaitAnswer(asking, { ...baseline, savedBefore })
  } catch (error) {
    failIfCancelled(signal)
    throw await trace.failure(error)
  } finally {
    signal?.removeEventListener('abort', cancel)
  }
}

async function submitOnce(asking: Asking): Promise<void> {
  const { chat, assistance } = asking
  const outcome = await chat.submit()
  if (outcome === 'enter') {
    await chat.browser.pressReturn()
  } else if (outcome !== 'clicked' && !(await submitWithAssistance(asking))) {
    const message =
      outcome === 'blocked' ? '引擎发送按钮尚未可用，请检查窗口后重试' : '未找到可用的引擎发送操作'
    engineFail('ENGINE_INPUT_NOT_READY', message)
  }
  assistance?.session.markSubmitClicked()
}

async function submitWithAssistance(asking: Asking): Promise<boolean> {
  const { assistance } = asking
  if (!assistance || assistance.session.isSubmitClicked()) return false
  const advice = await consult(asking, 'monitor-submit', { submitEligible: true })
  if (!advice || !(await assistance.act(advice))) return false
  await assistance.heal('send', advice)
  advice.recordPendingGraduation({ healedStage: 'monitor-submit' })
  return true
}
