/** What the host and the code in Douyin's pages agree on. */
import {
  APPROACHES,
  LOOKS,
  LOOKS_AT_UPLOAD,
  LOOKS_UNLESS_TOLD,
  OPENS_PICKER,
  type CommandTable,
  UPLOADS,
  WRITES,
} from '../../publishing/window/command-traits.ts'
import type { PageClickTarget } from '../../publishing/window/command-contract.ts'
import {
  COMMON_TRAITS,
  type CommonCommands,
  type DeclarationState,
  type Expected,
  type Intent,
  type PickerAnswer,
  type Refusal,
  type UploadOffer,
} from '../kit/common-commands.ts'

export type MediaKind = 'image' | 'video'

/** The window adds the task's kind to every command. Without one a page takes the work for a note. */
export interface OfKind {
  mediaKind?: MediaKind
}

export interface WorkFields {
  title: string
  /** The description, as it is typed. */
  caption: string
}

/** A work as its public page must show it. */
export interface PublicWork extends WorkFields, OfKind {
  /** In the form for comparing: the description, or the title of a video that has none. */
  text: string
}

/** A work as the form must hold it. */
export interface DouyinSpec extends PublicWork {
  mediaKind: MediaKind
  imageCount: number
  /** Empty until the page has named the uploaded images. */
  imageKeys: readonly string[]
  requireCustomCover?: boolean
  musicMode?: string
  musicKeyword?: string
}

export interface Inspection {
  ready: boolean
  login: boolean
  /** The page shows title and description; it does so only after the upload. */
  formReady: boolean
  uploadReady: boolean
  empty: boolean
  ambiguous: boolean
}

export interface ImageUploads {
  count: number
  pending: boolean
  failed: boolean
  imageKeys?: string[]
}

export interface VideoUpload {
  uploaded: boolean
  pending: boolean
  failed: boolean
}

export interface FieldsState {
  ready: true
  titleEmpty: boolean
  captionEmpty: boolean
  titleFocused: boolean
  captionFocused: boolean
  titleMatches: boolean
  captionMatches: boolean
}

export interface WorkCheck {
  ready: boolean
  matches: boolean
  titleMatches?: boolean
  textMatches?: boolean
  /** Of a video: both the upload and the cover. */
  imagesMatch?: boolean
  musicMatches?: boolean
  videoMatches?: boolean
  coverMatches?: boolean
  uploadedCount?: number
}

export interface MusicState {
  sheetOpen: boolean
  searchReady: boolean
  cardCount: number
  noResult: boolean
  selected: boolean
  selectedName: string
}

export interface CoverState {
  /** Also while only a confirmation is left. */
  modalOpen: boolean
  finishReady: boolean
  nextReady: boolean
  confirmOpen: boolean
  applied: boolean
}

export const DECLARATION_STEPS = [
  'douyin-ai-open',
  'douyin-ai-select',
  'douyin-ai-confirm',
] as const

export type DeclarationStep = (typeof DECLARATION_STEPS)[number]

export type TargetAnswer = PageClickTarget | Refusal

/** The commands that only tell the host where to click. */
export type TargetCommand = `${
  | DeclarationStep
  | `douyin-${'upload' | 'video-upload' | 'title' | 'caption'}`
  | `douyin-music-${'open' | 'search'}`
  | `douyin-cover-${'open' | 'upload' | 'next' | 'finish' | 'confirm'}`
  | 'result'}-target`

type Command<Answer, Input = unknown> = { input: Input & OfKind; answer: Answer }

export interface DouyinCommands
  extends
    Pick<CommonCommands<DouyinSpec>, 'guard'>,
    Pick<CommonCommands<PublicWork>, 'public'>,
    Record<TargetCommand, Command<TargetAnswer>> {
  inspect: Command<Inspection>
  'open-image-tab': Command<{ opened: boolean; ready?: boolean }>

  images: Command<PickerAnswer, UploadOffer>
  uploads: Command<ImageUploads, { includeImageKeys?: boolean }>
  'video-uploads': Command<VideoUpload>
  'fields-state': Command<FieldsState, Partial<WorkFields>>
  fill: Command<{ filled: boolean; reason?: string }, WorkFields>
  check: Command<WorkCheck, DouyinSpec>

  'music-state': Command<MusicState>
  'music-apply': Command<
    { applied: boolean; songName?: string; reason?: string },
    Pick<DouyinSpec, 'musicMode' | 'musicKeyword'>
  >
  'music-close': Command<{ closed: boolean }>

  'cover-state': Command<CoverState>
  'cover-switch-upload-tab': Command<{ switched: boolean; alreadyReady?: true; reason?: string }>
  'mark-cover-applied': Command<{ ok: true }>
  /** With `write: false` it only finds out whether the platform has refused a click for want of a cover. */
  'auto-recommend-cover': Command<
    { handled: boolean; refused?: boolean },
    { force?: boolean; write?: false }
  >

  ai: Command<DeclarationState & { step?: DeclarationStep }, { write?: boolean }>

  /** The window adds whether the page has sent the work. */
  intent: Command<Intent | null, { nonce?: string; isWorkSent?: boolean }>
  'submit-target': Command<TargetAnswer, Expected<DouyinSpec> & { expectedStep?: string }>
  'result-link': Command<{ url: string }>
}

/** What the user calls a work of this kind. */
export function kindLabel(kind: MediaKind | undefined): string {
  return kind === 'video' ? '抖音视频' : '抖音图文'
}

export const DOUYIN_TRAITS: CommandTable<DouyinCommands> = {
  ...COMMON_TRAITS,
  'douyin-upload-target': { ...LOOKS, approach: true },
  'douyin-video-upload-target': { ...LOOKS, approach: true },
  'douyin-title-target': LOOKS,
  'douyin-caption-target': LOOKS,
  'douyin-ai-open-target': LOOKS,
  'douyin-ai-select-target': LOOKS,
  'douyin-ai-confirm-target': LOOKS,
  'douyin-music-open-target': LOOKS,
  'douyin-music-search-target': LOOKS,
  'douyin-cover-open-target': LOOKS,
  'douyin-cover-upload-target': LOOKS,
  'douyin-cover-next-target': LOOKS,
  'douyin-cover-finish-target': LOOKS,
  'douyin-cover-confirm-target': LOOKS,
  'open-image-tab': APPROACHES,
  images: OPENS_PICKER,
  uploads: LOOKS,
  'video-uploads': LOOKS,
  'fields-state': LOOKS,
  fill: WRITES,
  'music-state': LOOKS,
  'music-apply': WRITES,
  'music-close': WRITES,
  'cover-state': LOOKS_AT_UPLOAD,
  'cover-switch-upload-tab': UPLOADS,
  'mark-cover-applied': { ...WRITES, unwatched: true },
  'auto-recommend-cover': { ...LOOKS_UNLESS_TOLD, unwatched: true },
  ai: LOOKS_UNLESS_TOLD,
}
