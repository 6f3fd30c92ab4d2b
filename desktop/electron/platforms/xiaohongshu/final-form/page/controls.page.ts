import { isWellFormedText } from '#bridge/shapes.ts'
import { defineSlot, findSlot } from '../../shared/page/slot.ts'
import { isBindingId, plainRecord } from '../../shared/plain-data.ts'
import { must, reasonOf } from '../../shared/refused.ts'
import { FINAL_LIMITS, type ControlsInput } from '../final-form-contract.ts'
import { isOnCreatorHost, readTopicList } from '../final-form-rules.ts'
import { ControlsBinding } from './controls-binding.ts'
import { hasDocument } from './form-parts.ts'

const SLOT = '__vyrXhsFinalControlsV1'
const COMMANDS = [
  'final-controls-state',
  'final-gallery-expand-target',
  'final-title-target',
  'final-caption-target',
]

type Handle = ControlsBinding['handle']

/** The first call of a document binds it; all later ones go to that binding. */
export default function xiaohongshuFinalFormControlCommand(
  command: string,
  value: unknown,
): object {
  try {
    must(COMMANDS.includes(command), 'unsupported-command')
    must(isOnCreatorHost(location.href), 'unsupported-origin')
    const input = parseInput(value)
    const slot = findSlot<Handle>(globalThis, SLOT, 1)
    must(slot !== 'conflict', 'controls-binding-invalid')
    const handle = slot?.handle ?? bind(command, input)
    return { ...handle(command, input), allowPublish: false }
  } catch (error) {
    return { ready: false, reason: reasonOf(error, 'final-control-failed'), allowPublish: false }
  }
}

function bind(command: string, fields: ControlsInput): Handle {
  must(command === 'final-controls-state' && fields.title !== undefined, 'controls-not-bound')
  must(hasDocument(), 'document-unavailable')
  const binding = new ControlsBinding(fields)
  const handle: Handle = (name, input) => binding.handle(name, input)
  defineSlot(globalThis, SLOT, { version: 1, handle })
  return handle
}

function parseInput(value: unknown): ControlsInput {
  const { bindingId, title, caption, topics } =
    plainRecord(value, ['bindingId'], ['title', 'caption', 'topics']) ?? {}
  const names = readTopicList(topics)
  must(isBindingId(bindingId), 'invalid-input')
  must(
    title === undefined || (isWellFormedText(title, FINAL_LIMITS.title) && title.trim() !== ''),
    'invalid-input',
  )
  must(
    caption === undefined || isWellFormedText(caption, FINAL_LIMITS.typedCaption),
    'invalid-input',
  )
  must(topics === undefined || names, 'invalid-input')
  return { bindingId, title, caption, ...(names && { topics: names }) }
}
