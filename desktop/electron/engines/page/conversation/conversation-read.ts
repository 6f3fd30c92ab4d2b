import { innermost } from '../../../page/elements.ts'
import type { AnswerRead } from '../../page-contract.ts'
import { allShown, CONTROLS, isShown, labelOf, queryAll, renderedText } from '../chat-page.ts'
import { isTextField } from '../controls/composer.ts'
import type { Progress } from '../dialect.ts'
import type { Conversation } from './conversation.ts'
import { readProcess } from './process-reader.ts'
import { readTurn } from './turn-reader.ts'

const STOP_LABEL = /停止生成|停止回答|停止输出|stop generating|stop responding/iu
const FINISHED_LABEL = /复制|重新生成|重新回答|copy|regenerate/iu

/** Never waits, so that all it tells is of one moment. */
export function readConversation(conversation: Conversation): AnswerRead {
  const { question, runtime, dialect, turns, latest } = conversation
  const answers = turns
    .map((turn) => readTurn(conversation, turn))
    .filter(({ answer }) => answer && answer !== question)
  const composer = queryAll(runtime.selectors.composer).find(isShown)
  const answeredAt = latest && dialect.answeredAt?.(latest)
  return {
    answers,
    turnCount: turns.length,
    ...readProgress(conversation),
    ...readQuestion(conversation),
    inputEmpty:
      !!composer && !(isTextField(composer) ? composer.value : composer.textContent)?.trim(),
    url: location.href,
    process: readProcess(conversation, answers.at(-1)?.citations ?? []),
    ...(answeredAt && { answeredAt }),
    // Nothing may be taken, or noted as a checkpoint, under an address that won't open it again.
    ...(dialect.hasTemporaryAddress?.() && { streaming: true, userSeen: false, finished: false }),
  }
}

function readProgress({ runtime, dialect, latest }: Conversation): Progress {
  const controls = allShown(document, CONTROLS)
  const isWriting =
    queryAll(runtime.selectors.stop).some(isShown) ||
    controls.some(
      (control) =>
        control.getAttribute('aria-disabled') !== 'true' && STOP_LABEL.test(labelOf(control)),
    )
  const finished = controls.some((control) => FINISHED_LABEL.test(labelOf(control)))
  return (latest && dialect.progress?.(latest, isWriting)) ?? { finished, streaming: isWriting }
}

function readQuestion(
  conversation: Conversation,
): Pick<AnswerRead, 'userSeen' | 'latestUserMatches' | 'answersAnother'> {
  const { question, runtime, dialect, turns, latest } = conversation
  const userTurns = conversation.userTurns ?? queryAll(runtime.selectors.user).filter(isShown)
  const comparable = (text: string) => dialect.comparable?.(text) ?? text
  const isQuestion = (turn: HTMLElement) =>
    comparable(renderedText(turn)) === comparable(question.trim())
  const { asked, since } = followQuestion(userTurns, turns, isQuestion)
  const answersAnother =
    latest && since.some((turn) => isLike(turn, asked) && precedes(turn, latest))
  return {
    userSeen: userTurns.some(isQuestion),
    latestUserMatches: !!asked && since.length === 0,
    ...(answersAnother && { answersAnother }),
  }
}

/**
 * The question's latest turn, and what the user has asked since. The selectors of user turns are wide:
 * they also find the words that the engine searches for, which may repeat the question, and what it
 * suggests to ask next. Neither looks like the question, and neither stands between two answers.
 */
export function followQuestion(
  userTurns: HTMLElement[],
  answers: HTMLElement[],
  isQuestion: (turn: HTMLElement) => boolean,
): { asked?: HTMLElement; since: HTMLElement[] } {
  const candidates = innermost(
    // Side bars list questions too.
    userTurns.filter(
      (turn) => !turn.closest('aside,nav') && !answers.some((answer) => answer.contains(turn)),
    ),
  ).toSorted((first, second) => (precedes(first, second) ? -1 : 1))
  const first = candidates.find(isQuestion)
  const asked = candidates.findLast((turn) => isLike(turn, first) && isQuestion(turn))
  if (!asked) return { since: [] }
  const since = candidates.filter(
    (turn) =>
      precedes(asked, turn) && (isLike(turn, asked) || isBetweenAnswers(turn, asked, answers)),
  )
  return { asked, since }
}

/** One answer can come in several pieces. Their common frame doesn't hold the question. */
function isBetweenAnswers(turn: Node, asked: Node, answers: HTMLElement[]): boolean {
  const before = answers.findLast((answer) => precedes(answer, turn))
  const after = answers.find((answer) => precedes(turn, answer))
  if (!before || !after || !precedes(asked, before)) return false
  const range = new Range()
  range.setStartBefore(before)
  range.setEndAfter(after)
  return range.commonAncestorContainer.contains(asked)
}

function isLike(turn: Element, model: Element | undefined): boolean {
  return turn.tagName === model?.tagName && turn.className === model.className
}

/** Of two elements that contain one another, neither does. */
function precedes(first: Node, second: Node): boolean {
  return first.compareDocumentPosition(second) === Node.DOCUMENT_POSITION_FOLLOWING
}
