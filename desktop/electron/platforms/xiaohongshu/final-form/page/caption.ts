/** The caption editor's text and its topics, which stand in it as chips and are no part of the text. */
import { isRecord } from '#bridge/shapes.ts'
import { all } from '../../../../page/elements.ts'
import { areDistinct } from '../../../kit/lists.ts'
import { isStyledAway } from '../../shared/page/shown.ts'
import { must } from '../../shared/refused.ts'
import { FINAL_LIMITS } from '../final-form-contract.ts'
import { isTopicName } from '../final-form-rules.ts'
import { labelOf } from './form-parts.ts'

const CHIP = 'a.tiptap-topic, a[data-topic]'
const CARET_FILLER = 'br.ProseMirror-trailingBreak'
const PLAIN = ':is(p, br, span, div):not([contenteditable="false"], [data-topic])'
/** A mention, and a topic that is still being chosen. */
const REFUSED = '[data-user], .suggestion'
const CONCEALED = '[hidden], [inert], [aria-hidden="true"]'

interface Line {
  text: string
  hasChip: boolean
  isFiller: boolean
}

/** Refuses at anything in the caption that is neither plain text nor a topic. */
export function requireTopics(editor: Element): string[] {
  const isKnown = (element: Element) =>
    (element.matches(CHIP) || element.matches(PLAIN)) && !element.matches(REFUSED)
  must(all(editor, '*').every(isKnown), 'caption-structure')
  const names = all(editor, CHIP).map(topicName)
  const areSound = names.every(isTopicName) && areDistinct(names)
  must(areSound && names.length <= FINAL_LIMITS.topics, 'caption-structure')
  return names
}

export function hidesContent(editor: Element): boolean {
  return all(editor, '*').some((element) => element.matches(CONCEALED) || isStyledAway(element))
}

/** Walks the live nodes: the `innerText` of a copy would run the lines together. */
export function captionText(editor: Element): string {
  const lines = linesOf(editor)
  if (lines.every(({ text }) => text === '')) return ''
  // The line of the topics, and the empty one that the editor keeps after it, aren't the author's.
  const hasTopics = editor.querySelector(CHIP) !== null
  const last = lines.findLastIndex(
    ({ text, hasChip, isFiller }) => text !== '' || !(hasChip || (hasTopics && isFiller)),
  )
  return lines
    .slice(0, last + 1)
    .map(({ text }) => text)
    .join('\n')
}

function linesOf(editor: Element): Line[] {
  const lines: Line[] = []
  let run: Line | undefined
  for (const child of editor.childNodes) {
    if (is(child, 'p, div')) {
      run = undefined
      lines.push(blockLine(child as Element))
    } else if (child instanceof Text || (child instanceof Element && !is(child, CHIP))) {
      if (!run) lines.push((run = { text: '', hasChip: false, isFiller: false }))
      run.text += inlineText(child)
    }
  }
  return lines
}

function blockLine(block: Element): Line {
  const [first, second] = block.childNodes
  return {
    text: inlineText(block),
    hasChip: block.querySelector(CHIP) !== null,
    isFiller: !first || (!second && is(first, CARET_FILLER)),
  }
}

function inlineText(node: Node): string {
  if (node instanceof Text) return node.data
  if (is(node, CHIP) || is(node, CARET_FILLER)) return ''
  return is(node, 'br') ? '\n' : [...node.childNodes].map(inlineText).join('')
}

function is(node: Node, selector: string): boolean {
  return node instanceof Element && node.matches(selector)
}

function topicName(chip: Element): string {
  const name =
    statedName(chip.getAttribute('data-topic') ?? '') ||
    labelOf(chip)
      .replace(/^#/u, '')
      .replace(/\[话题\]#\s*$/u, '')
  return typeof name === 'string' ? name.normalize('NFC').trim() : ''
}

function statedName(attribute: string): unknown {
  if (!attribute.startsWith('{')) return attribute
  try {
    const topic: unknown = JSON.parse(attribute)
    return isRecord(topic) ? topic.name : undefined
  } catch {
    return undefined
  }
}
