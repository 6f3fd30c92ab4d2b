import {
  isHazardousAiTargetText,
  isSubmitLikeAiTargetText,
  isUploadEntryText,
} from '../../../../assist/label-rules.ts'
import { findRole } from '../../../../assist/page/bound-editor.ts'
import { hitAtCentre, resolveHitPoint } from '../../../../assist/page/hit-point.ts'
import { findNode, labelsOf } from '../../../../assist/page/marked-nodes.ts'
import { DOUYIN } from '../../../../core/settings/platforms.ts'
import { boxOf } from '../../../../page/hit-test.ts'
import { CONTROLS, noteUse, wasUsed } from './used-controls.ts'

const DROP_ZONES = '[class*="container-drag" i],.bcc-upload-wrapper,button,[role="button"]'

/**
 * Nodes that are clicked later. Their numbers don't last that long: every skeleton gives out new ones.
 * The page's own scripts see nothing of this.
 */
interface HeldNodes {
  __vyrAiUploadEntry?: HTMLElement
  __vyrAiSubmitControl?: { control: HTMLElement; label: string }
  __vyrAiSubmitPermitTimer?: ReturnType<typeof setTimeout>
  __vyrWechatMpSubmitted?: { nonce?: unknown; steps?: unknown[]; at: number }
}

export function heldNodes(): HeldNodes {
  return document as Document & HeldNodes
}

/** For a click that passes no submit boundary. */
export function aimAtNode({ node }: { node: number | 'title' | 'body' }) {
  // From WeChat's first publish click on, any dialog's button may agree to something or notify everyone.
  if (heldNodes().__vyrWechatMpSubmitted) return { ready: false }
  const element = typeof node === 'number' ? findNode(node) : findRole(node)
  const point = resolveHitPoint(element)
  if (!element || !point.ready) return point
  const landing = landingOf(element)
  if (!isHarmless(landing)) return { ready: false }
  // Should it publish after all, it is never clicked again as the publish control.
  noteUse(landing, 'prepared')
  return point
}

export function holdUploadEntry({ nodeId }: { nodeId: number }) {
  const entry = findNode(nodeId)
  heldNodes().__vyrAiUploadEntry = entry
  return { held: entry !== undefined }
}

/** Douyin's entry is a transparent input inside the zone that takes the click. */
export function measureUploadZone() {
  const entry = heldNodes().__vyrAiUploadEntry
  const zone = entry?.closest(DROP_ZONES) ?? entry?.parentElement
  return zone && isHarmless(landingOf(zone)) ? { target: boxOf(zone) } : undefined
}

/** Neither its words nor what has been done with it say that a click would publish or destroy. */
export function isHarmless(control: HTMLElement): boolean {
  const isNamedForSubmit = heldNodes().__vyrAiSubmitControl?.control.contains(control)
  if (isNamedForSubmit || wasUsed(control, ['offered', 'submitted'])) return false
  return !labelsOf(control).some(
    (label) =>
      isHazardousAiTargetText(label) ||
      (isSubmitLikeAiTargetText(label) && !(isUploadEntryText(label) && isUploadPage())),
  )
}

function isUploadPage(): boolean {
  const { origin, pathname } = new URL(document.URL)
  return `${origin}${pathname}` === `https://${DOUYIN.creatorHost}${DOUYIN.uploadPath}`
}

/** A harmless-looking box may have the publish button at its centre. */
function landingOf(element: Element): HTMLElement {
  const hit = hitAtCentre(element)
  const control = hit?.closest<HTMLElement>(CONTROLS)
  return control ?? ((element.contains(hit) ? hit : element) as HTMLElement)
}
