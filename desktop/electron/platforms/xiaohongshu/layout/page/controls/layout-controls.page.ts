/** Finds the controls of the platform's layout and tells their state. It never clicks or types. */
import { isWellFormedText } from '#bridge/shapes.ts'
import { LAYOUT_CONTROL_COMMANDS } from '../../../../../publishing/scripts/page-function-slots.ts'
import { refusal } from '../../../../kit/page/page-basics.ts'
import { defineSlot, findSlot } from '../../../shared/page/slot.ts'
import { isBindingId, plainRecord } from '../../../shared/plain-data.ts'
import { must, reasonOf } from '../../../shared/refused.ts'
import { CREATOR_ORIGIN } from '../../../xiaohongshu-addresses.ts'
import { XHS_LAYOUT_LIMITS } from '../../layout-contract.ts'
import { LayoutBinding, SOURCE_STATE, type ControlInput } from './layout-binding.ts'
import { bindSource } from './layout-source.ts'

/**
 * The property under which the binding's handler is kept on the document between separate calls.
 */
const SLOT = '__vyrXhsLayoutControls'
const VERSION = 1

/**
 * Entry for every command. The first successful begin creates a binding and leaves its handler on
 * the document; later calls are handed to that handler. Whatever is thrown here becomes a refusal
 * object.
 */
export default function xiaohongshuLayoutControlCommand(name: string, given: unknown): object {
  try {
    const command = LAYOUT_CONTROL_COMMANDS.find((known) => known === name)
    must(command, 'unsupported-command')
    const input = readInput(given)
    // Begin alone needs a title, because it is what the source draft is found by.
    must(input && (input.title !== undefined || command !== 'layout-begin'), 'invalid-input')

    const slot = findSlot<LayoutBinding['answer']>(document, SLOT, VERSION)
    must(slot !== 'conflict', 'layout-binding-invalid')
    // An existing slot answers before the address is looked at, so the origin matters just for a
    // new binding.
    if (slot) return slot.handle(command, input)
    must(document.URL.startsWith(`${CREATOR_ORIGIN}/`), 'unsupported-origin')
    must(command === 'layout-begin' && input.title !== undefined, 'layout-not-begun')

    // If the source can't be bound, this throws before the slot is defined, and begin may be tried
    // again.
    const binding = new LayoutBinding(input, bindSource(input.title))
    defineSlot(document, SLOT, { version: VERSION, handle: binding.answer.bind(binding) })
    // A copy, so the shared constant isn't handed out.
    return { ...SOURCE_STATE }
  } catch (error) {
    return refusal(reasonOf(error, 'layout-control-failed'))
  }
}

function readInput(value: unknown): ControlInput | undefined {
  const { bindingId, title } = plainRecord(value, ['bindingId'], ['title']) ?? {}
  if (!isBindingId(bindingId)) return undefined
  if (title === undefined) return { bindingId }
  // A title of nothing but blanks makes the whole input invalid instead of counting as absent.
  const isTitle = isWellFormedText(title, XHS_LAYOUT_LIMITS.title) && title.trim() !== ''
  return isTitle ? { bindingId, title } : undefined
}
