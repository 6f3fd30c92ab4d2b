import type { RuntimeContext } from '../adapter-contract.ts'
import type { CommandAnswer, CommandRunner } from './commands/command-runner.ts'
import type { ControlledWindow } from './host/controlled-window.ts'
import type { ClickPoint } from './input/click-policy.ts'
import type { NativeInput } from './input/native-input.ts'
import type { WindowWaits } from './waits/window-waits.ts'
import type { ResultQuery, ResultState } from './window-contract.ts'

/**
 * Where the AI assistance joins a window: it is asked after the fixed page functions have had their
 * turn, and may step in for them. A window without it does just what they say.
 */
export interface WindowAssistance {
  /** It has found the editor that the `inspect` command misses. */
  readonly hasBoundEditor: boolean
  /** Hears every answer of a command; may give another in its place. */
  afterCommand(
    name: string,
    input: object,
    answer: CommandAnswer,
  ): Promise<CommandAnswer | undefined>
  /** The command named no point that may be clicked. The window has the focus. */
  findClickPoint(name: string, input: object): Promise<ClickPoint | undefined>
  afterClick(point: ClickPoint): Promise<void>
  /** Hears every result that was read; may give another in its place. */
  afterResultRead(query: ResultQuery, state: ResultState): Promise<ResultState | undefined>
}

export interface AssistedWindow {
  controlled: ControlledWindow
  context: RuntimeContext
  /** Runs a command without the gates, and without asking the assistance again. */
  runner: CommandRunner
  nativeInput: NativeInput
  waits: Pick<WindowWaits, 'check'>
}

/** Answers nothing when the task's context offers no assistance. */
export type CreateWindowAssistance = (window: AssistedWindow) => WindowAssistance | undefined
