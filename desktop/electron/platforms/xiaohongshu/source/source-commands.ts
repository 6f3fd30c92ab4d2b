/** What the host and the code in the source editor agree on. */
import type { NoInput, PageClickTarget } from '../../../publishing/window/command-contract.ts'
import type {
  CommonCommands,
  DeclarationState,
  DraftCheck,
  EditorInspection,
  Expected,
  GuardInput,
  PickerAnswer,
  Refusal,
  UploadOffer,
} from '../../kit/common-commands.ts'

/** The draft as the editor must hold it. */
export interface SourceSpec {
  title: string
  /** In the form for comparing, without markers. */
  text: string
  images: readonly { marker: string }[]
  /** The asset keys that have been pinned so far, in the images' order. */
  imageKeys: readonly string[]
}

/** Whether a bound image shows the local file or the platform's copy. */
export type Representation = 'local-decoded' | 'hosted-decoded'

/** The only evidence of the draft that the layout starts from. */
export type SourceReadback = BoundReadback | SourceRefusal

interface BoundReadback {
  ready: true
  longFormBound: true
  /** The bound images are those that the spec has pinned. */
  bindingValid: boolean
  /** The draft is complete. */
  sourceMatches: boolean
  /** A bound draft is never one that the source editor may publish. */
  matches: false
  imageKeys: string[]
  imageCount: number
  markers: string[]
  representations: Representation[]
  remoteDecoded: boolean
  previewExactCanonical?: boolean
}

interface SourceRefusal {
  ready: false
  sourceMatches: false
  matches: false
  longFormBound: boolean
  reason?: string
}

/** The one finding about a bound draft that a later look may no longer make. */
export const REPRESENTATION_PENDING = 'source-representation-unconfirmed'

/** The editor's own document, as the page's main world has it. */
export interface PageModel {
  bound: boolean
  rootId?: number
  viewId?: number
  textMatchesDom?: boolean
  images: readonly ModelRow[]
}

export type ModelRow =
  | ReadRow
  | { index: number; ready: false; previewExactCanonical?: boolean }
  /** Of a replaced reader that knows no identities. It binds nothing. */
  | { index: number; ready: true; source: string; key: string; previewExactCanonical?: undefined }

export interface ReadRow {
  index: number
  ready: true
  position: number
  /** What the page shows: a local address, a key, or nothing. */
  source: string
  kind: 'local' | 'hosted' | 'other'
  /** What the model holds. */
  key: string
  previewExactCanonical?: boolean
  /** The upload has ended. */
  complete: boolean
  prefixMatches: boolean
  decoded: boolean
  /** It shows its `src`, and nothing of a `srcset`. */
  direct: boolean
}

/** The binding host and the window add all but the marker; nobody else can. */
export interface ImageRequest {
  marker: string
  sourceAttempt?: string
  sourceSpec?: SourceSpec
  sourceDelivery?: boolean
  pageModel?: PageModel | null
}

export interface ImageAnswer extends PickerAnswer {
  opened?: boolean
  entryOpened?: boolean
  /** The marker must make way before the entry is opened. */
  positionPreparation?: boolean
  prepared?: boolean
  ready?: boolean
  scopeReady?: boolean
  inserted?: boolean
  /** An upload dialog has put the image in place. */
  confirmed?: boolean
  /** The image is bound to the editor's model. */
  editorBound?: boolean
  stage?: string
  imageKeys?: string[]
  representation?: Representation
  remoteDecoded?: boolean
}

export interface AttemptRequest {
  attemptNonce: string
  /** Only closes the guide to image editing. */
  guideOnly?: boolean
}

export type AttemptPhase = 'failed' | 'guide-closed' | 'opened' | 'selected'

export interface AttemptAnswer extends DeclarationState {
  ready: boolean
  stage: string
  kind?: 'select' | 'legacy'
  alreadySelected?: boolean
  guideVisible?: boolean
  menuOpen?: boolean
  optionReady?: boolean
}

export type AttemptTarget = (PageClickTarget | Refusal) & { stage?: string }

export interface SourceCommands extends Pick<CommonCommands<SourceSpec>, 'intent' | 'public'> {
  inspect: {
    input: NoInput
    answer: EditorInspection & { login: boolean; phoneBindingRequired: boolean }
  }
  'composer-open-target': { input: NoInput; answer: PageClickTarget | Refusal }
  fill: { input: { title: string; html: string }; answer: { filled: boolean; reason?: string } }
  check: { input: SourceSpec; answer: DraftCheck }
  'source-check': { input: SourceSpec & Pick<ImageRequest, 'pageModel'>; answer: SourceReadback }

  image: { input: ImageRequest & { openEntry?: boolean }; answer: ImageAnswer }
  'image-prepare': { input: ImageRequest; answer: ImageAnswer }
  'image-ready': { input: ImageRequest; answer: ImageAnswer }
  imageUpload: { input: ImageRequest & UploadOffer; answer: ImageAnswer }
  imageConfirm: { input: ImageRequest & { nativeUploaded: boolean }; answer: ImageAnswer }

  ai: { input: { write: boolean; attemptNonce?: string }; answer: DeclarationState }
  'ai-native-begin': { input: AttemptRequest; answer: AttemptAnswer }
  'ai-native-state': { input: AttemptRequest; answer: AttemptAnswer }
  'ai-native-complete': { input: AttemptRequest & { phase: AttemptPhase }; answer: AttemptAnswer }
  'ai-guide-close-target': { input: AttemptRequest; answer: AttemptTarget }
  'ai-open-target': { input: AttemptRequest; answer: AttemptTarget }
  'ai-select-target': { input: AttemptRequest; answer: AttemptTarget }

  guard: { input: GuardInput<SourceSpec> & { singleUse?: boolean }; answer: { installed: boolean } }
  'submit-target': {
    input: Expected<SourceSpec> & { blockedSteps?: readonly string[] }
    answer: PageClickTarget | Refusal
  }
  'result-target': { input: { title: string }; answer: PageClickTarget | Refusal }
}
