import { sleep } from '../../../../core/timers.ts'
import type { ImageUpload } from '../../../../publishing/window/window-contract.ts'
import type { ImageAnswer } from '../source-commands.ts'
import type { CommandInput, SendCommand } from './source-binding.ts'

/** What the page has marked as the one control whose file input may get the image. */
export const PICKER_SCOPE = '[data-vyr-image-picker="body"]'

const POSITION_READS = 2
/** Time for the editor to take the marker's deletion into its model, and to redraw. */
const SETTLE_MS = 50

interface OpeningWindow extends Pick<ImageUpload, 'withImagePickerTrigger'> {
  command: SendCommand
}

/** Reads before it opens anything, and lets the page click only once the caret stands at the marker. */
export async function runXiaohongshuImageCommand(
  window: OpeningWindow,
  name: string,
  input: CommandInput,
  signal?: AbortSignal,
): Promise<ImageAnswer> {
  const reading: ImageAnswer = await window.command(name, { ...input, openEntry: false })
  const needsClick =
    name === 'image'
      ? reading.opened && !reading.entryOpened
      : reading.scopeReady && !reading.inputReady && !reading.clicked
  if (input.openEntry === false || !needsClick) return reading

  if (reading.positionPreparation) {
    const { marker } = input
    const prepared: ImageAnswer = await window.command('image-prepare', { marker })
    if (prepared.prepared !== true) return { ...prepared, opened: false }
    for (let read = 0; read < POSITION_READS; read++) {
      await sleep(SETTLE_MS, signal)
      const position: ImageAnswer = await window.command('image-ready', { marker })
      if (position.ready !== true) return { ...position, opened: false }
    }
  }
  return window.withImagePickerTrigger(() => window.command(name, input), {
    rootSelector: PICKER_SCOPE,
  })
}
