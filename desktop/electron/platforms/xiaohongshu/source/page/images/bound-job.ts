/** Admits one attempt of the host to the binding store, which the first attempt creates. */
import { fieldText, type Editor } from '../../../../../page/editing.ts'
import { withoutMarkers } from '../../../../../core/markers.ts'
import { canonicalText } from '../../../../../page/page-text.ts'
import { CONTENT_IMAGES } from '../../../../kit/page/images.ts'
import { bindingSlot, type BindingStore } from '../../../shared/page/source-slots.ts'
import { hasUuidCharacters } from '../../../shared/plain-data.ts'
import type { ImageRequest, PageModel, SourceSpec } from '../../source-commands.ts'
import { isStoreOf, markerListOf, verifyStore } from './binding-store.ts'
import { watchBody } from './image-binding.ts'
import type { BoundJob, MarkerPlace } from './image-job.ts'
import { currentSources } from './image-position.ts'

interface JobStart {
  editor: Editor
  entry: HTMLElement
  place: MarkerPlace
}

/** Answers the reason when there can be no job. The long-form editor takes no image without an attempt. */
export function beginBoundJob(
  { editor, entry, place }: JobStart,
  { marker, sourceAttempt: attempt = '', sourceSpec: spec, pageModel: model }: ImageRequest,
): BoundJob | string {
  const { body } = editor
  const block = place.node.parentElement?.closest('p')
  if (!block || !body.contains(block)) return 'marker-block'
  if (!hasUuidCharacters(attempt) || !spec || !isBound(model)) return 'model-not-bound'

  const store = bindingSlot().__vyrXhsSourceBindings ?? createStore(editor, spec, model)
  if (!store) return 'source-mismatch'
  const isNext =
    !verifyStore(store, model) &&
    isStoreOf(store, spec) &&
    !store.attempts.has(attempt) &&
    spec.images[store.entries.length]?.marker === marker
  if (!isNext) return store.failed || 'attempt-mismatch'
  store.attempts.add(attempt)

  const { rawPrefix } = place
  const beforeText = body.textContent
  const job: BoundJob = {
    longForm: true,
    marker,
    entry,
    attempt,
    store,
    block,
    rawPrefix,
    beforeText,
    expectedText: rawPrefix + beforeText.slice(rawPrefix.length + marker.length),
    beforeSources: currentSources(body),
    phase: 'marker-selected',
    accepted: false,
  }
  watchBody(job)
  return job
}

type BoundModel = PageModel & { rootId: number; viewId: number }

function isBound(model: PageModel | null | undefined): model is BoundModel {
  return (
    model?.bound === true &&
    model.textMatchesDom === true &&
    [model.rootId, model.viewId].every(Number.isSafeInteger)
  )
}

/** Only for a draft that is the spec's text and its markers, and nothing else. */
function createStore(
  { title, body }: Editor,
  spec: SourceSpec,
  { rootId, viewId, images }: BoundModel,
): BindingStore | undefined {
  const isFresh =
    !body.querySelector(CONTENT_IMAGES) &&
    images.length === 0 &&
    fieldText(title) === spec.title &&
    // Cut while the line breaks still keep each marker from the digits of the next paragraph.
    canonicalText(withoutMarkers(body.innerText, spec.images)) === spec.text
  if (!isFresh) return undefined
  const store: BindingStore = {
    body,
    title,
    titleValue: spec.title,
    sourceText: spec.text,
    markerList: markerListOf(spec),
    rootId,
    viewId,
    expectedText: body.textContent,
    entries: [],
    failed: '',
    attempts: new Set(),
  }
  bindingSlot().__vyrXhsSourceBindings = store
  return store
}
