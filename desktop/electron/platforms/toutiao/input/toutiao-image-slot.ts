/**
 * The editor inserts an image at its caret. So a marker's paragraph is emptied as a person would do it:
 * a click on it, Home, Shift+End, Backspace. Each is read back before the next is sent.
 */
import { isDeepStrictEqual } from 'node:util'
import type { ImageSlot } from '../toutiao-commands.ts'
import type { NativeEditor } from './toutiao-native-editor.ts'

const TARGET_READS = 12
/** The image before may still be moving the marker about. */
const PASSING_REASONS = new Set<unknown>(['marker-obscured', 'marker-outside'])

export type SlotAnswer =
  | { prepared: true; slot: ImageSlot }
  | {
      prepared: false
      reason: string
      /** The Backspace was sent: the slot must not be tried again. */
      mutationStarted: boolean
      inputTrace?: unknown
    }

/** Ends the way to a selected marker. Up to there nothing has been edited. */
class SlotRefusal extends Error {
  readonly details: { reason: string; inputTrace?: unknown }

  constructor(reason: string, inputTrace?: unknown) {
    super(reason)
    this.details = { reason, ...(inputTrace !== undefined && { inputTrace }) }
  }
}

export async function prepareImageSlot(editor: NativeEditor, marker: string): Promise<SlotAnswer> {
  let slot: ImageSlot
  try {
    await takeFocus(editor)
    await collapseSelection(editor, marker)
    await clickMarker(editor, marker, await findMarker(editor, marker))
    slot = await selectMarker(editor, marker)
  } catch (error) {
    if (!(error instanceof SlotRefusal)) throw error
    return { prepared: false, mutationStarted: false, ...error.details }
  }
  await editor.press('Backspace')
  const isEmptied = await editor.holds({ times: 2, reads: 12 }, async () => {
    const { deleted } = await editor.command('image-deleted', slot)
    return editor.hasFocus() && deleted === true
  })
  return isEmptied
    ? { prepared: true, slot }
    : { prepared: false, reason: 'marker-delete', mutationStarted: true }
}

/** A paste may leave text selected, and a click into a selection would start to drag it. */
async function collapseSelection(editor: NativeEditor, marker: string): Promise<void> {
  const isCollapsed = async () => {
    const { canCollapse, collapsed } = await readCaret(editor, marker)
    if (!canCollapse) throw new SlotRefusal('marker-collapse-focus')
    return collapsed === true
  }
  if (await isCollapsed()) return
  await editor.press('ArrowRight')
  if (!(await editor.holds({ times: 3, reads: 12 }, isCollapsed))) {
    throw new SlotRefusal('marker-collapse')
  }
}

/** The box of the marker's first character, once it has stopped moving. */
async function findMarker(editor: NativeEditor, marker: string): Promise<unknown> {
  const layout = editor.layout()
  const scroll = await editor.command('image-scroll', { marker })
  if (!scroll.scrolled) throw new SlotRefusal(scroll.reason ?? 'marker-target')
  await takeFocus(editor)

  let previous: { target?: unknown; reason?: string } = {}
  for (let read = 0; read < TARGET_READS; read++) {
    requireFocus(editor)
    const { ready, hitTest, target, reason } = await editor.command('image-target', {
      marker,
      ...layout,
    })
    if (!editor.hasLayout(layout)) throw new SlotRefusal('marker-layout')
    const isOffered = ready && hitTest && target
    if (isOffered && isDeepStrictEqual(target, previous.target)) return target
    if (!isOffered && !PASSING_REASONS.has(reason)) throw new SlotRefusal(reason ?? 'marker-target')
    previous = isOffered ? { target } : { reason }
    await editor.pause()
  }
  throw new SlotRefusal(previous.reason ?? 'marker-layout')
}

async function clickMarker(editor: NativeEditor, marker: string, target: unknown): Promise<void> {
  const point = editor.pointOf(target)
  if (!point) throw new SlotRefusal('marker-target')
  await editor.command('image-input-trace', { marker })
  requireFocus(editor)
  await editor.clickSlowly(point)

  let lastReason: string | undefined
  const staysAtMarker = (reads: number) =>
    editor.holds({ times: 4, reads }, async () => {
      const { atMarker, reason } = await readCaret(editor, marker)
      lastReason = reason
      return atMarker === true
    })
  const hasArrived = await staysAtMarker(15)
  const { events } = await editor.command('image-input-trace', { stop: true })
  if (hasArrived) return
  // After a correct click the editor may restore an old anchor, which leaves a range up to the marker.
  if ((await readCaret(editor, marker)).canCollapseToMarker === true) {
    await editor.press('ArrowRight')
    if (await staysAtMarker(12)) return
  }
  throw new SlotRefusal(lastReason || 'marker-click', events)
}

/** Answers what the body must show once the selection has been deleted. */
async function selectMarker(editor: NativeEditor, marker: string): Promise<ImageSlot> {
  requireFocus(editor)
  await editor.press('Home')
  for (let read = 0; read < 3; read++) {
    await editor.pause()
    const { atStart } = await editor.command('image-start', { marker })
    if (!editor.hasFocus() || !atStart) throw new SlotRefusal('marker-caret')
  }

  await editor.press('End', ['shift'])
  const readSelection = async () => {
    await editor.pause()
    const selection = await editor.command('image-selection', { marker })
    return editor.hasFocus() && selection.selected ? selection : undefined
  }
  const selection = await readSelection()
  const { text, imageKeys, position } = selection ?? {}
  if (text === undefined || !imageKeys || !position) throw new SlotRefusal('marker-selection')
  if (!isDeepStrictEqual(await readSelection(), selection)) {
    throw new SlotRefusal('marker-selection-changed')
  }
  return {
    marker,
    // Markers go in their order, so the first one left is never the beginning of a longer one.
    expectedText: text.replace(marker, ''),
    expectedImageKeys: imageKeys,
    expectedPosition: position,
  }
}

async function readCaret(editor: NativeEditor, marker: string) {
  const caret = await editor.command('image-caret', { marker })
  requireFocus(editor)
  return caret
}

async function takeFocus(editor: NativeEditor): Promise<void> {
  if (!(await editor.takeFocus())) throw new SlotRefusal('native-focus')
}

function requireFocus(editor: NativeEditor): void {
  if (!editor.hasFocus()) throw new SlotRefusal('native-focus')
}
