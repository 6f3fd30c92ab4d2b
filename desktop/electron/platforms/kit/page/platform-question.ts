import { all, only, outermost } from '../../../page/elements.ts'
import { isVisible } from '../../../page/visibility.ts'
import { controlLabel, findControls } from './controls.ts'
import { forgetDialogExit, hasLeftDialog, watchDialogExit } from './dialog-exit.ts'
import { wordsOf } from './page-basics.ts'

export const DIALOGS = '[role=dialog],.Modal,.modal'
/**
 * Whoever asks before anything is sent has no outcome to tell of, only of what will follow, or how many posts
 * there are today. Taken for a question, an outcome would let a second post out.
 */
export const TELLS_OUTCOME =
  /(?<!发布)成功(?!发[布表]\d)|成功(?!后|发[布表]\d)|失败|异常|错误|超时|重试|再次(?!确认)|重新(?!审核)|稍后|已(?:经)?(?:发布|发表|提交)(?!\d)|审核中/u
const MAY_SEND = /(?<!不)(?:发布|发表|提交|投稿)|确[认定]|定时/u

/**
 * The dialog in which a platform may ask once more, after a person's publish click. Only while that click
 * can have led to nothing else, and nothing in it was pressed that may send the post, can it be left.
 */
export class PlatformQuestion {
  private readonly labels: readonly string[]
  private readonly exits: string
  private isExpected = false

  /** `global` names the guard that asks for the question, `labels` are those of its publish controls. */
  constructor(global: string, labels: readonly string[]) {
    this.labels = labels
    this.exits = `${global}Exit`
    watchDialogExit(this.exits, () => (this.isExpected ? this.find() : undefined))
  }

  /** A person's click on a publish control passes. Only their first may bring up the question. */
  followClick(control: Element, { isFirst }: { isFirst: boolean }): void {
    this.isExpected = this.mayFollow(control, isFirst)
    forgetDialogExit(this.exits)
  }

  /** The person presses something else than a publish control, or nothing that is a control. */
  hearPress(pressed: Element | null): void {
    const question = this.find()
    const sends = pressed && question?.contains(pressed) && MAY_SEND.test(controlLabel(pressed))
    // Without a question the click before has done its work, and a later one is another matter.
    if (question && !sends) return
    this.isExpected = false
    forgetDialogExit(this.exits)
  }

  /** Whether this is the control that answers the question. */
  isAnsweredBy(control: Element): boolean {
    return this.isExpected && this.find()?.contains(control) === true
  }

  /** True once, after the person has left the question: nothing was sent, and they may begin anew. */
  takeExit(): boolean {
    if (!hasLeftDialog(this.exits)) return false
    forgetDialogExit(this.exits)
    this.isExpected = false
    return true
  }

  protected mayFollow(control: Element, isFirst: boolean): boolean {
    return isFirst && control.closest(DIALOGS) === null
  }

  protected find(): Element | undefined {
    const asks = (dialog: Element) =>
      isVisible(dialog) &&
      findControls(dialog, this.labels, isVisible).length > 0 &&
      !TELLS_OUTCOME.test(wordsOf(dialog))
    return only(outermost(all(document, DIALOGS).filter(asks)))
  }
}
