/**
 * Leads a bound draft through the platform's layout, once. What the cards must hold is fixed before the
 * first click and never taken from the layout, and a click that isn't confirmed is never repeated.
 */
import { isDeepStrictEqual } from 'node:util'
import { frozen } from '../shared/plain-data.ts'
import { must, refuse, Refused } from '../shared/refused.ts'
import { Steps, type StageOptions, type StepWindow } from '../shared/steps.ts'
import type { SourceSpec } from '../source/source-commands.ts'
import type { XiaohongshuLayoutEvidence, XiaohongshuSourceCertificate } from './layout-contract.ts'
import { layoutRow } from './layout-rows.ts'
import { isSettled, settleLayout } from './layout-settings.ts'
import { createXiaohongshuLayoutCertificate } from './proof/layout-certificate.ts'
import {
  captureVerifiedXiaohongshuLayoutEvidence,
  validateXiaohongshuLayoutReadback,
} from './proof/layout-evidence.ts'
import type { SourcePreviewPreloader } from './source-preview-workflow.ts'

const LAYOUT_MS = 120_000
const READBACK_MS = 20_000
/** The editor buffers its updates. */
const EDITOR_SETTLES_MS = 200
const STILL_SETTLING = ['layout-unavailable', 'image-not-decoded']

export interface LayoutOptions extends StageOptions {
  /** The content that was filled into the source editor. */
  prepared?: unknown
  spec?: SourceSpec
  preloadSourcePreviews?: SourcePreviewPreloader
  /** Is waited for, so that whoever watches the generation is ready before Next can be clicked. */
  onVerifiedLayout?: (evidence: XiaohongshuLayoutEvidence) => unknown
}

interface LayoutCounts {
  cardCount: number
  imageCount: number
  textLength: number
}

export type LayoutResult = ({ ready: true } & LayoutCounts) | { ready: false; reason: string }

/** A stop of the run, a failing page command and a failing callback are thrown, not answered. */
export async function prepareXiaohongshuLongformLayout(
  browser: StepWindow,
  options: LayoutOptions = {},
): Promise<LayoutResult> {
  const steps = new Steps(browser, options, {
    defaultMs: LAYOUT_MS,
    timeoutReason: 'layout-timeout',
    toRow: layoutRow,
  })
  try {
    const certificate = await certifySource(steps, options)
    // The source editor's guard can't stop the final form's button, so this one comes before any click.
    await confirmGuard(steps, 'final-form-guard-install')
    await startLayout(steps, certificate, options)
    await settleLayout(steps, certificate.bindingId)
    const { evidence, counts } = await readStableLayout(steps, certificate)
    await confirmGuard(steps, 'final-form-guard-status')
    if (options.onVerifiedLayout) {
      mustBeLive(steps, 'layout-content-mismatch')
      await options.onVerifiedLayout(evidence)
      mustBeLive(steps)
    }
    return { ready: true, ...counts }
  } catch (error) {
    if (error instanceof Refused) return { ready: false, reason: error.reason }
    throw error
  }
}

async function certifySource(
  steps: Steps,
  { prepared, spec, preloadSourcePreviews, onDiagnostic }: LayoutOptions,
): Promise<XiaohongshuSourceCertificate> {
  async function certify(asked: SourceSpec | undefined, failure: string) {
    const readback = await steps.read('source-check', asked)
    mustBeLive(steps)
    const certified = createXiaohongshuLayoutCertificate(prepared, asked?.imageKeys, readback)
    must(certified.ready, failure)
    return { certificate: certified.certificate, readback }
  }

  const { certificate } = await certify(spec, 'source-unconfirmed')
  const { bindingId, title, text } = certificate
  const imageKeys = certificate.images.map(({ assetKey }) => assetKey)
  const images = spec?.images.map(({ marker }) => ({ marker })) ?? []
  const settledSpec = frozen({ title, text, images, imageKeys })

  async function confirmUnchanged() {
    const again = await certify(settledSpec, 'source-changed')
    must(isDeepStrictEqual({ ...again.certificate, bindingId }, certificate), 'source-changed')
    return again.readback
  }

  await steps.pause(Math.min(EDITOR_SETTLES_MS, steps.deadline - steps.now()))
  const previewExactCanonical = (await confirmUnchanged()).previewExactCanonical === true
  if (!preloadSourcePreviews) return certificate

  const previews = await preloadSourcePreviews(
    frozen({ bindingId, title, text, imageKeys, previewExactCanonical }),
    { deadline: steps.deadline, now: steps.now, onDiagnostic },
  )
  mustBeLive(steps)
  const areLoaded = previews.ready && previews.loadedCount === imageKeys.length
  must(areLoaded && !previews.allowPublish, 'source-previews-unconfirmed')
  await confirmUnchanged()
  return certificate
}

async function confirmGuard(steps: Steps, command: string): Promise<void> {
  const { installed, bindingMatches, allowPublish } = await steps.read(command)
  const isBlocking = installed === true && bindingMatches === true && allowPublish === false
  must(isBlocking, steps.reason('final-guard-unconfirmed'))
}

async function startLayout(
  steps: Steps,
  { bindingId, title }: XiaohongshuSourceCertificate,
  { onStage }: LayoutOptions,
): Promise<void> {
  const begun = await steps.read('layout-begin', { bindingId, title })
  must(begun.ready === true, steps.reason('layout-begin-unconfirmed'))
  onStage?.('platform-fields')
  const hasStarted =
    (await steps.click('layout-start', { bindingId })) &&
    (await steps.read('layout-started', { bindingId })).ready === true
  must(hasStarted, steps.reason('layout-start-unconfirmed'))
}

/**
 * Waits for two verified reads in a row that are the same in every item. Equal counts and an equal text
 * would not do: the platform moves paragraphs between cards for a while.
 */
async function readStableLayout(
  steps: Steps,
  certificate: XiaohongshuSourceCertificate,
): Promise<{ evidence: XiaohongshuLayoutEvidence; counts: LayoutCounts }> {
  const until = steps.now() + READBACK_MS
  let previous: string | undefined
  while (steps.live() && steps.now() < until) {
    const readback = await steps.read('layout-read')
    const state = await steps.read('layout-controls-state', { bindingId: certificate.bindingId })
    if (!isSettled(state)) {
      mustBeLive(steps, 'layout-readback-timeout')
      refuse('layout-controls-unconfirmed')
    }
    const validation = validateXiaohongshuLayoutReadback(certificate, readback)
    steps.tell('layout-compare', { ...validation, readerReason: readback.reason })
    if (validation.matches) {
      const capture = captureVerifiedXiaohongshuLayoutEvidence(certificate, readback)
      must(capture.ready, 'layout-content-mismatch')
      const { evidence } = capture
      const { cardCount, imageCount, textLength } = validation
      const layout = JSON.stringify(evidence.layout)
      if (layout === previous) return { evidence, counts: { cardCount, imageCount, textLength } }
      previous = layout
    } else {
      must(STILL_SETTLING.includes(validation.reason), 'layout-content-mismatch')
      previous = undefined
    }
    await steps.pause()
  }
  return refuse(steps.reason('layout-readback-timeout'))
}

function mustBeLive(steps: Steps, whenLate?: string): void {
  if (!steps.live()) refuse(steps.reason(whenLate))
}
