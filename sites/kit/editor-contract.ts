/** What an editor hands to its platform. */
export interface Writing {
  title: string
  /** In the editor's own form. A post has it as the HTML that the platform made of that. */
  body: string
  declaredAI?: boolean
  /** Whatever else the platform asks for, such as tags or a cover. */
  fields?: Record<string, unknown>
}

/** With the id of its draft, once that was saved. */
export interface SentWriting extends Writing {
  id?: string
}

/** How what somebody has left in an editor comes back into the next one. */
export type DraftReturn = 'at-once' | 'late' | 'asked'

export type Verification = 'none' | 'on-opening' | 'on-publishing'

/** What a platform tells its editor's page. */
export interface EditorData {
  draft: SentWriting
  variants: string[]
  challenged: boolean
  changesBeforeClick: boolean
  keepsDraft: boolean
  returnsDraft: DraftReturn | undefined
  left: SentWriting | null
}

export type PublishAnswer =
  | { outcome: 'published'; url: string }
  | { outcome: 'challenged' }
  | { outcome: 'refused'; message: string }
  /** The first of two posts with one title. */
  | { outcome: 'duplicate'; title: string; url: string }

/** The same on the editor's host of every platform, so that a fault can name them for all. */
export const EDITOR_PATHS = {
  draft: '/api/editor/draft',
  image: '/api/editor/image',
  publish: '/api/editor/publish',
  challengePassed: '/api/editor/challenge',
  left: '/api/editor/left',
} as const
