/** What of the editor's model may leave the page: never a signed address, and no permission. */
import { isRecord, isWhole } from '#bridge/shapes.ts'
import { MAX_IMAGES } from '../../../../../publishing/content/prepared-content.ts'
import type {
  Identify,
  PreviewLoader,
} from '../../../../../publishing/window/page/preview-loader.ts'
import { areDistinct } from '../../../../kit/lists.ts'
import { ownValue } from '../../../shared/plain-data.ts'
import { MAX_MODEL_IMAGES, UNBOUND_MODEL } from '../../image-model.ts'
import type { PageModel, ReadRow } from '../../source-commands.ts'
import { findEditorModel, isCurrent, readImage, type EditorModel } from './editor-model.ts'

type Identities = ReturnType<Identify>

const PREVIEW_COMMANDS = new Set(['source-previews-begin', 'source-previews-state'])

export function readImageModel(
  command: string,
  identify: Identify,
  preload?: PreviewLoader,
): object {
  const model = findEditorModel()
  if (!model || model.images.length > MAX_MODEL_IMAGES) return UNBOUND_MODEL
  const { rootId, viewId } = identify(model.root, model.view)
  if (!isWhole(rootId, 1) || !isWhole(viewId, 1)) return UNBOUND_MODEL
  const answer = PREVIEW_COMMANDS.has(command)
    ? preload && readPreviews(command, model, { rootId, viewId }, preload)
    : readSource(model, { rootId, viewId })
  return answer && isCurrent(model) ? answer : UNBOUND_MODEL
}

function readSource(model: EditorModel, identities: Identities): PageModel {
  const images = model.images.map(
    (image, index) =>
      readImage(model, image, index, 'model')?.row ??
      ({ index, ready: false, previewExactCanonical: false } as const),
  )
  return { bound: true, ...identities, textMatchesDom: textMatchesDom(model), images }
}

/** Has the platform's copies of the images loaded, and tells only how many of them have come. */
function readPreviews(
  command: string,
  model: EditorModel,
  identities: Identities,
  preload: PreviewLoader,
): object | undefined {
  const previews = model.images.flatMap((image, index) => {
    const read = readImage(model, image, index, 'preview')
    return read && isSettled(read.row) ? [{ key: read.row.key, src: read.address }] : []
  })
  const imageKeys = previews.map(({ key }) => key)
  const isSound =
    previews.length === model.images.length &&
    isWhole(previews.length, 1, MAX_IMAGES) &&
    areDistinct(imageKeys)
  if (!isSound || !isCurrent(model) || !textMatchesDom(model)) return undefined

  const frozen = Object.freeze(previews.map((preview) => Object.freeze(preview)))
  const report = preload(command, model.root, model.view, model.doc, frozen)
  if (!isRecord(report) || !textMatchesDom(model)) return undefined
  const progress = parseProgress(report, imageKeys.length)
  const fixed = { bound: true, ...identities, ready: true, allowPublish: false }
  const reportedKeys = ownValue(report, 'imageKeys')
  const isOfThisRead =
    Object.entries(fixed).every(([name, value]) => ownValue(report, name) === value) &&
    Array.isArray(reportedKeys) &&
    reportedKeys.length === imageKeys.length &&
    imageKeys.every((key, index) => ownValue(reportedKeys, String(index)) === key)
  return isOfThisRead && progress ? { ...fixed, imageKeys, ...progress } : undefined
}

function parseProgress(report: object, expectedCount: number): object | undefined {
  const loadedCount = ownValue(report, 'loadedCount')
  const pendingCount = ownValue(report, 'pendingCount')
  const failedCount = ownValue(report, 'failedCount')
  const complete = loadedCount === expectedCount
  const addsUp =
    isWhole(loadedCount, 0) &&
    isWhole(pendingCount, 0) &&
    isWhole(failedCount, 0) &&
    loadedCount + pendingCount + failedCount === expectedCount &&
    ownValue(report, 'expectedCount') === expectedCount &&
    ownValue(report, 'complete') === complete
  return addsUp ? { complete, loadedCount, pendingCount, failedCount, expectedCount } : undefined
}

function isSettled(row: ReadRow): boolean {
  return (
    isWhole(row.position, 0) &&
    row.key !== '' &&
    [row.complete, row.prefixMatches, row.decoded, row.direct].every(Boolean) &&
    (row.kind === 'local' || row.source === row.key)
  )
}

function textMatchesDom({ root, text }: EditorModel): boolean {
  return root.textContent === text
}
