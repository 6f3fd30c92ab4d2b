/** What the host and WeChat's pages agree on. Types only. */
import {
  LOOKS,
  LOOKS_AT_UPLOAD,
  LOOKS_UNLESS_TOLD,
  OPENS_PICKER,
  type CommandTable,
  UPLOADS,
  WRITES,
} from '../../publishing/window/command-traits.ts'
import type { PageBox } from '../../publishing/observer/observer-contract.ts'
import type { NoInput, PageClickTarget } from '../../publishing/window/command-contract.ts'
import {
  COMMON_TRAITS,
  type EditorInspection,
  type PickerAnswer,
  type PublicCheck,
  type Refusal,
  type UploadOffer,
} from '../kit/common-commands.ts'
import {
  LOOKS_FOR_STEP,
  type PlatformProblem,
  type ResultRequest,
  type ResultTarget,
  type ReviewStatus,
  type StagedCommands,
  type StagedGuardInput,
  type StagedSpec,
  type SubmitRequest,
  type SubmitTarget,
} from '../kit/staged/staged-commands.ts'
import type { WechatMpIntent } from './wechat-mp-intent.ts'

export interface WechatMpCommands extends Pick<StagedCommands, 'clear' | 'fill'> {
  inspect: { input: NoInput; answer: DraftState }
  check: { input: WechatMpSpec; answer: DraftState }
  'fill-check': { input: WechatMpSpec; answer: { filled: boolean; structure: StructureMatch } }
  image: { input: ImageRequest; answer: ImageAnswer }
  imageUpload: { input: ImageRequest & Partial<UploadOffer>; answer: ImageAnswer }
  imageConfirm: { input: ImageRequest & { nativeUploaded?: boolean }; answer: ImageAnswer }
  cover: { input: CoverRequest; answer: CoverState }
  'cover-open-target': { input: NoInput; answer: CoverEntry }
  ai: { input: SourceRequest; answer: SourceState }
  'creation-source': { input: SourceRequest & { declareAI?: boolean }; answer: SourceState }
  status: { input: NoInput; answer: { promptType?: PromptType; error?: PlatformProblem | null } }
  guard: { input: StagedGuardInput<WechatMpSpec>; answer: { installed: boolean } }
  intent: { input: { nonce?: string }; answer: WechatMpIntent | null }
  'confirmation-target': { input: SubmitRequest; answer: ConfirmationTarget }
  'publication-options': { input: OptionsRequest; answer: OptionsState }
  'submit-target': { input: SubmitRequest; answer: SubmitTarget & { submitted?: WechatMpIntent } }
  'result-target': { input: WechatMpResultRequest; answer: ResultTarget }
  'result-status': { input: WechatMpResultRequest; answer: ReviewState }
  public: { input: WechatMpSpec; answer: PublicState }
  'public-reveal-image': {
    input: WechatMpSpec
    answer: { revealed: boolean; diagnostic: PublicDiagnostic }
  }
}

export interface WechatMpSpec extends StagedSpec {
  /** Its paragraphs and formats are what the page must show. */
  html: string
  notificationPolicy?: string
}

export interface StructureMatch {
  matches: boolean
  paragraphs: boolean
  formats: boolean
  expectedBlocks: number
  actualBlocks: number
}

export interface DraftState extends EditorInspection {
  matches: boolean
  /** Those that the platform has taken and the page has decoded. */
  imageCount: number
  imageKeys: string[]
  /** The image markers that still stand in the text. */
  markers: string[]
  structure: StructureMatch
}

export interface ImageRequest {
  marker: string
  /** False only marks the element in which a click may then open the file chooser. */
  openEntry?: boolean
}

export interface ImageAnswer extends PickerAnswer {
  opened?: boolean
  scopeReady?: boolean
  inserted?: boolean
  confirmed?: boolean
  imageKeys?: string[]
}

export interface CoverRequest {
  write?: boolean
  /** The first is to be the cover. */
  imageKeys?: readonly string[]
  /** Never opens the account's image library. */
  bodyOnly?: boolean
  /** Turns to the body's images after the library. */
  allowBody?: boolean
}

export interface CoverState {
  /** The page has exactly one area for the cover. */
  known: boolean
  ready: boolean
  imageKey?: string
  opening?: boolean
  libraryOpened?: boolean
  ambiguous?: boolean
  unsupported?: boolean
}

export interface CoverEntry extends Partial<CoverState> {
  hitTest?: boolean
  target?: PageBox
}

export interface SourceRequest {
  write?: boolean
  nonce?: string
}

export interface SourceState {
  known: boolean
  verified: boolean
  opening?: boolean
  selecting?: boolean
  ambiguous?: boolean
  promptType?: PromptType
  /** The first publish click only brought up the prompt, and may be made again. */
  resumed?: boolean
}

export type PromptType = 'creation-source' | 'wechat-declaration' | 'admin-scan'

export type ConfirmationTarget = (PageClickTarget | Refusal) & {
  promptType?: PromptType
  /** A statement in words that nobody has read before. */
  asksPerson?: boolean
  resumed?: boolean
}

export interface OptionsRequest {
  nonce: string
  notificationPolicy?: string
  write?: boolean
}

export interface OptionsState {
  /** A dialog is open. */
  known?: boolean
  ready: boolean
  error?: PlatformProblem | null
  submitted?: WechatMpIntent
  promptType?: PromptType | 'editor-picker'
  changed?: boolean
  changing?: boolean
  broadcast?: boolean
  grouped?: boolean
  scheduled?: boolean
}

export interface WechatMpResultRequest extends Omit<ResultRequest, 'expectedStep'> {
  now?: number
  /** On the home page the menu's entry for the history may be offered. */
  allowHistory?: boolean
  /** The step that the answer must have. */
  step?: string
}

export type ReviewState = { ready: true; status: ReviewStatus } | Refusal

export interface PublicState extends PublicCheck {
  published: boolean
  ambiguous: boolean
  diagnostic: PublicDiagnostic
}

/** Verdicts and counts: no text, address or key. */
type PublicDiagnostic = Record<`public${string}`, boolean | number>

export const WECHAT_MP_TRAITS: CommandTable<WechatMpCommands> = {
  ...COMMON_TRAITS,
  clear: WRITES,
  fill: WRITES,
  'fill-check': LOOKS,
  image: OPENS_PICKER,
  imageUpload: OPENS_PICKER,
  imageConfirm: UPLOADS,
  cover: { ...LOOKS_UNLESS_TOLD, ownDialog: true },
  'cover-open-target': LOOKS_AT_UPLOAD,
  ai: LOOKS_UNLESS_TOLD,
  'creation-source': LOOKS_UNLESS_TOLD,
  status: LOOKS,
  'submit-target': LOOKS_FOR_STEP,
  'confirmation-target': LOOKS_FOR_STEP,
  // It also switches the notification off, without native input: a person who has the options open must
  // not wait for the input slot.
  'publication-options': LOOKS_FOR_STEP,
  'result-status': LOOKS,
  'public-reveal-image': WRITES,
}
