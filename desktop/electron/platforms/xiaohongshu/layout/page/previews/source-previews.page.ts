/**
 * Binds the warm-up to the unchanged draft, once per document. The images are decoded in the page's own
 * world; only their keys and counts arrive here.
 */
import { isWellFormedText } from '#bridge/shapes.ts'
import { canonicalText } from '../../../../../page/page-text.ts'
import { areDistinct, sameList } from '../../../../kit/lists.ts'
import { refusal } from '../../../../kit/page/page-basics.ts'
import { isAssetKey } from '../../../shared/asset-key.ts'
import { latch } from '../../../shared/page/latch.ts'
import { defineSlot, findSlot } from '../../../shared/page/slot.ts'
import { isBindingId, plainList, plainRecord } from '../../../shared/plain-data.ts'
import { must, reasonOf } from '../../../shared/refused.ts'
import { CREATOR_ORIGIN } from '../../../xiaohongshu-addresses.ts'
import { XHS_LAYOUT_LIMITS as LIMITS } from '../../layout-contract.ts'
import { previewCounts, type PreviewCounts, type PreviewRequest } from '../../preview-contract.ts'
import { bindDraft, type BoundDraft } from './bound-draft.ts'

const SLOT = '__vyrXhsSourcePreviewsV1'
const VERSION = 2
const BEGIN = 'source-previews-begin'
const STATE = 'source-previews-state'
/**
 * The keys that a page model must have; one more, such as previewUrl, makes it invalid.
 */
const MODEL_KEYS = [
  'bound',
  'rootId',
  'viewId',
  'imageKeys',
  'ready',
  'complete',
  'loadedCount',
  'pendingCount',
  'failedCount',
  'expectedCount',
  'allowPublish',
] as const

type Input = { bindingId: string; pageModel?: unknown }
type Handle = (command: string, input: Input) => object

/**
 * Each answer, also after a thrown error, leaves as an object with allowPublish false. That member
 * comes last in the literal, so nothing that answer returns can override it.
 */
export default function xiaohongshuSourcePreviewCommand(command: string, given: unknown): object {
  try {
    return { ...answer(command, given), allowPublish: false }
  } catch {
    return { ...refusal('preview-unavailable'), allowPublish: false }
  }
}

/**
 * Input is judged before the slot is looked up, so malformed input neither uses up the attempt nor
 * ends a binding. An existing slot takes both commands; origin and document are looked at only
 * while there is none.
 */
function answer(command: string, given: unknown): object {
  if (command !== BEGIN && command !== STATE) return refusal('unsupported-command')
  const request = command === BEGIN ? readRequest(given) : undefined
  const input = command === BEGIN ? request : readStateInput(given)
  if (!input) return refusal('invalid-input')

  const slot = findSlot<Handle>(globalThis, SLOT, VERSION)
  if (slot === 'conflict') return refusal('preview-binding-invalid')
  if (slot) return slot.handle(command, input)
  if (!document.URL.startsWith(`${CREATOR_ORIGIN}/`)) return refusal('unsupported-origin')
  if (!request) return refusal('previews-not-begun')
  return document.body?.isConnected ? begin(request) : refusal('document-unavailable')
}

/** Uses up the document's one attempt, whether it binds or not. */
function begin(request: PreviewRequest): object {
  const broken = latch()
  const expectedCount = request.imageKeys.length
  let counts: PreviewCounts = {
    complete: false,
    loadedCount: 0,
    pendingCount: expectedCount,
    failedCount: 0,
    expectedCount,
  }
  // Stays unassigned when binding fails, but then the latch answers before handle could use it.
  let draft: BoundDraft

  // Runs a step unless an earlier one has failed. What a step throws is kept in the latch and
  // answers later calls; a refusal that it merely returns is not kept.
  function latching(step: () => object): object {
    try {
      return broken.reason ? refusal(broken.reason) : step()
    } catch (error) {
      return broken.fail(reasonOf(error, 'preview-unavailable'))
    }
  }

  const handle: Handle = (command, { bindingId, pageModel }) =>
    latching(() => {
      must(bindingId === request.bindingId, 'binding-mismatch')
      draft.recheck()
      // Returned, not thrown, so a repeated begin leaves the binding usable, whereas a wrong
      // binding id above ends it for good.
      if (command === BEGIN) return refusal('begin-consumed')
      const next = readModel(pageModel, draft, request.imageKeys)
      // Loaded and failed images may not turn back to pending: after a loadedCount of 1, a model
      // with 0 refuses.
      const hasGrown =
        next.loadedCount >= counts.loadedCount && next.failedCount >= counts.failedCount
      must(hasGrown, 'preview-model-regressed')
      counts = next
      return { ready: true, ...counts }
    })

  // Taken before the draft is bound, so a begin that fails still leaves the slot behind, and later
  // calls meet its latch.
  defineSlot(globalThis, SLOT, { version: VERSION, handle })
  return latching(() => {
    draft = bindDraft(request)
    // The first comparison of the images on the page; bindDraft only prepares their tests.
    draft.recheck()
    return { ready: true, ...counts }
  })
}

/**
 * Identity comes before the counts, so counts of another editor or of other images are not taken
 * over. A model with ready false throws as well, which ends the binding through the latch.
 */
function readModel(value: unknown, draft: BoundDraft, imageKeys: readonly string[]): PreviewCounts {
  must(value !== undefined, 'preview-model-unavailable')
  const model = plainRecord(value, MODEL_KEYS)
  must(model, 'preview-model-invalid')
  const isOfDraft =
    model.bound === true &&
    model.rootId === draft.rootId &&
    model.viewId === draft.viewId &&
    sameList(readKeys(model.imageKeys), imageKeys)
  must(isOfDraft, 'preview-model-binding-changed')
  const counts = previewCounts(model, imageKeys.length)
  must(counts && typeof model.ready === 'boolean', 'preview-model-invalid')
  must(model.ready, 'preview-model-unavailable')
  return counts
}

function readRequest(value: unknown): PreviewRequest | undefined {
  const input = plainRecord(
    value,
    ['bindingId', 'title', 'text', 'imageKeys'],
    ['previewExactCanonical'],
  )
  const { bindingId, title, text, previewExactCanonical = false } = input ?? {}
  const imageKeys = readKeys(input?.imageKeys)
  if (!isBindingId(bindingId) || !imageKeys) return undefined
  if (!isWellFormedText(title, LIMITS.title) || title.trim() === '') return undefined
  // holdsRequest compares this with text made canonical, so a text in another form could not match
  // and is turned away here.
  if (!isWellFormedText(text, LIMITS.text) || text === '' || text !== canonicalText(text))
    return undefined
  return typeof previewExactCanonical === 'boolean'
    ? { bindingId, title, text, imageKeys }
    : undefined
}

function readStateInput(value: unknown): Input | undefined {
  const { bindingId, pageModel } = plainRecord(value, ['bindingId'], ['pageModel']) ?? {}
  return isBindingId(bindingId) ? { bindingId, pageModel } : undefined
}

/**
 * Reads the keys of both the request and the model. An empty list, a duplicate, or a key that
 * carries a query such as ?sign=1 gives undefined.
 */
function readKeys(value: unknown): string[] | undefined {
  const keys = plainList(value, LIMITS.images)
  if (!keys?.length || !keys.every((key) => isAssetKey(key, 'preview'))) return undefined
  return areDistinct(keys) ? keys : undefined
}
