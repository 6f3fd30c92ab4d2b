import { randomUUID } from 'node:crypto'
import type { WebContents, WebContentsDidStartNavigationEventParams } from 'electron'
import { isText } from '#bridge/shapes.ts'
import { isMarker } from '../../../../core/markers.ts'
import { MAX_IMAGES } from '../../../../publishing/content/prepared-content.ts'
import type {
  ImageUpload,
  ImageUploadResult,
} from '../../../../publishing/window/window-contract.ts'
import type { SourceSpec } from '../source-commands.ts'

const MAX_TEXT_LENGTH = 100_000
const RESERVED_FIELDS = new Set(['sourceAttempt', 'sourceDelivery', 'sourceSpec'])

export type CommandInput = Record<string, unknown>
export type SendCommand = (name: string, input: CommandInput) => Promise<object>

export interface SourceBindingOptions {
  contents: Pick<WebContents, 'on' | 'off'>
  native: Pick<ImageUpload, 'armImageUpload' | 'takeImageUpload' | 'discardImage'>
  command: SendCommand
  /** Runs the two commands that may open the file chooser. */
  runImage: SendCommand
  onArm: () => void
  signal?: AbortSignal
}

/** The right to place one image. */
interface Attempt {
  readonly id: string
  readonly source: SourceSpec | undefined
  marker?: unknown
  delivered: boolean
}

/**
 * The only one who can tell the page that a file was armed for a marker, and that it was delivered.
 * Neither a caller nor a page's answer can claim either, or bring back an earlier image's attempt.
 */
export class SourceBindingHost {
  private readonly options: SourceBindingOptions
  private attempt: Attempt | undefined

  constructor(options: SourceBindingOptions) {
    this.options = options
    options.contents.on('did-start-navigation', this.onNavigation)
    options.contents.on('destroyed', this.dispose)
  }

  async armImageUpload(image: { mime: string; base64: string }, spec?: SourceSpec): Promise<true> {
    const { native, signal, onArm } = this.options
    this.attempt = undefined
    signal?.throwIfAborted()
    await native.armImageUpload(image)
    signal?.throwIfAborted()
    onArm()
    if (spec && !isAcceptable(spec)) {
      await native.discardImage()
      throw new TypeError('Invalid XHS source binding spec')
    }
    this.attempt = { id: randomUUID(), source: structuredClone(spec), delivered: false }
    return true
  }

  async takeImageUpload(
    options?: Parameters<ImageUpload['takeImageUpload']>[0],
  ): Promise<ImageUploadResult> {
    const { attempt } = this
    if (!attempt) return { uploaded: false, reason: 'not-armed' }
    const result = await this.options.native.takeImageUpload(options)
    if (this.attempt !== attempt || this.options.signal?.aborted) {
      return { uploaded: false, reason: 'document-changed' }
    }
    if (result.uploaded && result.method === 'DOM.setFileInputFiles') attempt.delivered = true
    return result
  }

  discardImage(): Promise<void> {
    this.attempt = undefined
    return this.options.native.discardImage()
  }

  async command(name: string, given: object = {}): Promise<object> {
    const { attempt, options } = this
    const input = Object.fromEntries(
      Object.entries(given).filter(([field]) => !RESERVED_FIELDS.has(field)),
    )
    const opensChooser = name === 'image' || name === 'imageUpload'
    if (!opensChooser && name !== 'imageConfirm') return options.command(name, input)

    if (!attempt) return refusal('not-armed')
    if (name === 'image') attempt.marker ??= input.marker
    if (!attempt.marker || attempt.marker !== input.marker) return refusal('attempt-mismatch')
    const { id, source, delivered } = attempt
    const stamp = source && { sourceAttempt: id, sourceSpec: source, sourceDelivery: delivered }
    return (opensChooser ? options.runImage : options.command)(name, { ...input, ...stamp })
  }

  readonly dispose = (): void => {
    this.attempt = undefined
    this.options.contents.off('did-start-navigation', this.onNavigation)
    this.options.contents.off('destroyed', this.dispose)
  }

  private readonly onNavigation = (event: WebContentsDidStartNavigationEventParams): void => {
    if (event.isMainFrame && !event.isSameDocument) this.attempt = undefined
  }
}

function isAcceptable({ text, images }: SourceSpec): boolean {
  return (
    isText(text, 0, MAX_TEXT_LENGTH) &&
    images.length <= MAX_IMAGES &&
    images.every(({ marker }) => isMarker(marker))
  )
}

function refusal(reason: string): object {
  return { opened: false, confirmed: false, reason }
}
