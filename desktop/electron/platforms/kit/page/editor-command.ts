import type { Refusal } from '../common-commands.ts'
import { watchForAnswers } from './click-answer.ts'
import { asksAboutOlderDraft } from './draft-question.ts'

/** The functions behind a platform's table of commands. */
export type CommandHandlers<
  Commands extends Record<keyof Commands, { input: object; answer: unknown }>,
> = {
  [Name in keyof Commands]: (
    input: Commands[Name]['input'],
  ) => Commands[Name]['answer'] | Promise<Commands[Name]['answer']> | Refusal
}

/** Runs the named command. A page never fails for a command that it doesn't know. */
export function answerCommand(
  handlers: Readonly<Record<string, (input: never) => unknown>>,
  name: string,
  input: object = {},
): unknown {
  const handler = Object.hasOwn(handlers, name) ? handlers[name] : undefined
  const answer = handler ? handler(input as never) : { ready: false }
  if (name === 'guard' && Reflect.get(Object(answer), 'installed') === true) {
    const { title = '' } = input as { title?: string }
    watchForAnswers(title, () => handlers['intent']?.({} as never))
  }
  // Whatever is written under that question replaces the draft, or is replaced by it.
  if (name === 'inspect' && asksAboutOlderDraft()) {
    return { ...Object(answer), empty: false, asksAboutDraft: true }
  }
  return answer
}
