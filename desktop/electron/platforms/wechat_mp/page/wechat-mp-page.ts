/** What all of WeChat's page code builds on. */
import { innermost, only } from '../../../page/elements.ts'
import { allVisible } from '../../../page/visibility.ts'
import { SHOWN, wordsOf } from '../../kit/page/page-basics.ts'

export const DIALOG = '[role="dialog"],.weui-desktop-dialog'
export const BUTTONS = 'button,a,[role="button"]'
/** Menus and options are often plain elements. */
export const CHOICES = `${BUTTONS},label,span,div`
export const HEADING = '[role="heading"],h1,h2,h3,.weui-desktop-dialog__title'
/** The headings of the dialogs that publish. */
export const PUBLICATION_SUBJECT = /发布|发表|群发|提交审核/u
/** An article may imitate any dialog. */
export const ARTICLE = '#js_editor,#js_content'

export function shown<Found extends Element = HTMLElement>(
  selector: string,
  root: ParentNode = document,
): Found[] {
  return allVisible<Found>(root, selector, SHOWN)
}

/** The one direct child that matches. Nothing for none, for several, or without a parent. */
export function childOf(parent: Element | undefined, selector: string): HTMLElement | undefined {
  return only(childrenOf(parent, selector))
}

export function childrenOf(parent: Element | undefined, selector: string): HTMLElement[] {
  return [...(parent?.children ?? [])].filter((child) => child.matches(selector)) as HTMLElement[]
}

/** The innermost that read so as rendered: a hidden hint is no part of a label. */
export function choicesLabelled(label: string, root: ParentNode = document, selector = CHOICES) {
  return innermost(shown(selector, root).filter((choice) => wordsOf(choice) === label))
}
