import { innermost } from '../../../page/elements.ts'

export interface AskedQuestion {
  /** Some user turn carries the question. */
  userSeen: boolean
  asked?: HTMLElement
  /** What the user has asked after it. */
  since: HTMLElement[]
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
): AskedQuestion {
  const candidates = innermost(
    // Side bars list questions too.
    userTurns.filter(
      (turn) => !turn.closest('aside,nav') && !answers.some((answer) => answer.contains(turn)),
    ),
  ).toSorted((first, second) => (precedes(first, second) ? -1 : 1))
  const first = candidates.find(isQuestion)
  const asked = candidates.findLast((turn) => isLike(turn, first) && isQuestion(turn))
  const userSeen = userTurns.some(isQuestion)
  if (!asked) return { userSeen, since: [] }
  const since = candidates.filter(
    (turn) =>
      precedes(asked, turn) && (isLike(turn, asked) || isBetweenAnswers(turn, asked, answers)),
  )
  return { userSeen, asked, since }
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

export function isLike(turn: Element, model: Element | undefined): boolean {
  return turn.tagName === model?.tagName && turn.className === model.className
}

/** Of two elements that contain one another, neither does. */
export function precedes(first: Node, second: Node): boolean {
  return first.compareDocumentPosition(second) === Node.DOCUMENT_POSITION_FOLLOWING
}
