import type { AnswerRead } from '../../page-contract.ts'
import { allShown, CONTROLS, isShown, labelOf, queryAll } from '../chat-page.ts'
import { isTextField } from '../controls/composer.ts'
import type { Progress } from '../dialect.ts'
import { isLike, precedes } from './asked-question.ts'
import type { Conversation } from './conversation.ts'
import { readProcess } from './process-reader.ts'
import { readTurn } from './turn-reader.ts'

const STOP_LABEL = /停止生成|停止回答|停止输出|stop generating|stop responding/iu
const FINISHED_LABEL = /复制|重新生成|重新回答|copy|regenerate/iu

/** Never waits, so that all it tells is of one moment. */
export function readConversation(conversation: Conversation): AnswerRead {
  const { question, runtime, dialect, turns, latest, asked } = conversation
  const written = turns
    .map((turn) => ({ turn, row: readTurn(conversation, turn) }))
    .filter(({ row }) => row.answer && row.answer !== question)
  const newest = written.at(-1)?.turn
  // A turn that has no words yet leaves the last ones to an earlier question.
  const isEarlier = newest && asked && precedes(newest, asked)
  const answers = isEarlier ? [] : written.map(({ row }) => row)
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
  const { latest, userSeen, asked, since } = conversation
  const answersAnother =
    latest && since.some((turn) => isLike(turn, asked) && precedes(turn, latest))
  return {
    userSeen,
    latestUserMatches: !!asked && since.length === 0,
    ...(answersAnother && { answersAnother }),
  }
}
