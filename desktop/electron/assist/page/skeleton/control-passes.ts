/*
 * Gathers the controls of one document as candidates for numbering, in passes that run from
 * closers to icon-only tools. The passes share one collection, which ignores an element that it
 * already holds. Most passes also ask it whether a parent is held, so that a control and its inner
 * parts aren't listed side by side.
 */
import { all } from '../../../page/elements.ts'
import { attributeText } from '../../../page/page-text.ts'
import { isEditable, shownText } from '../marked-nodes.ts'
import type { Candidates, Priority } from './candidates.ts'
import { isInBlockingDialog, measures } from './view.ts'

const CLOSERS = '[class*="close" i], [aria-label*="关闭"], [title*="关闭"]'
const POPUPS = '[class*="popup" i], [class*="popover" i]'
const STANDARD = `button, [role="button"], input, textarea, [contenteditable="true"], [role="textbox"],
  [role="tab"], [role="Switch"], [role="switch"], [role="checkbox"], [role="radio"],
  [role="menuitem"], [role="option"], select, a[href], iframe`
const TOGGLE_WRAPPERS = `label, [class*="checkbox" i], [class*="radio" i], [class*="selectBox" i],
  [class*="select-selector" i]`
const TOGGLE_WORDS = /AI|声明|原创|首发|广告|单图|无封面|群发/u
const TOOLS = `[class*="toolbar" i] :is([class*="item" i], [class*="btn" i], [class*="button" i], [class*="icon" i]),
  [class*="edui-button" i], [class*="navigation-bar" i] [class*="button" i],
  [id*="send" i], [class*="send" i], [id*="submit" i], [class*="submit" i], [data-new-input-control],
  [data-testid*="send" i], [aria-label*="发送"], [title*="发送"], [aria-label*="图片"], [title*="图片"]`

/** The order matters: the first pass that admits an element decides its priority and its label. */
export function addControls(root: Document, candidates: Candidates): void {
  // Closers go before the standard controls. Otherwise a wordless button that closes a dialog
  // would be admitted without its fallback label, and the later call would change nothing.
  addClosers(root, candidates)
  for (const control of all(root, STANDARD)) candidates.add(control, priorityOf(control))
  addToggleWrappers(root, candidates)
  addTools(root, candidates)
}

function addClosers(root: Document, candidates: Candidates): void {
  for (const closer of all(root, CLOSERS)) {
    // Leaves out an icon whose close button was admitted just before.
    if (!measures(closer, [8, 160], [8, 80]) || candidates.has(closer.parentElement)) continue
    if (isInBlockingDialog(closer) || closer.closest(POPUPS)) {
      candidates.add(closer, 'urgent', '关闭弹窗')
    } else {
      candidates.add(closer, 'ordinary')
    }
  }
}

/** UI kits make a toggle's own input transparent. */
function addToggleWrappers(root: Document, candidates: Candidates): void {
  for (const wrapper of all(root, TOGGLE_WRAPPERS)) {
    if (isEditable(wrapper) || candidates.has(wrapper.parentElement)) continue
    if (!measures(wrapper, [16, 460], [14, 64])) continue
    const text = shownText(wrapper)
    // A short text such as 原创声明 is enough. Any other wrapper needs a real checkbox or radio button
    // inside.
    const readsLikeToggle = text.length >= 2 && text.length <= 36 && TOGGLE_WORDS.test(text)
    if (readsLikeToggle || wrapper.querySelector('input[type="checkbox"], input[type="radio"]')) {
      candidates.add(wrapper, priorityOf(wrapper))
    }
  }
}

/** Items of toolbars, and controls that are only an icon. */
function addTools(root: Document, candidates: Candidates): void {
  for (const tool of all(root, TOOLS)) {
    // Inputs and text areas were already offered in the standard pass.
    if (isEditable(tool) || tool.matches('textarea, input')) continue
    const parent = tool.parentElement
    // Two levels up, because an icon often sits in a span within its button.
    if (candidates.has(parent) || candidates.has(parent?.parentElement)) continue
    if (!measures(tool, [14, 220], [14, 80])) continue
    const names = attributeText(tool, ['id', 'class', 'data-new-input-control'])
    // The names only supply a label for a tool without words: a bare icon with the class icon-send
    // becomes 发送.
    candidates.add(tool, 'ordinary', /send|submit/iu.test(names) ? '发送' : '')
  }
}

/**
 * Urgency outweighs position: an urgent control out of view has rank 1, an ordinary one in view
 * rank 2, so the first survives a cut that drops the second.
 */
function priorityOf(control: Element): Priority {
  return isInBlockingDialog(control) ? 'urgent' : 'ordinary'
}
