import type { PlatformKey } from '../../bridge/platforms.ts'
import type { ClientWindow } from '../client/window.ts'

export type Scenario =
  | 'old-draft'
  | 'upload-refused'
  | 'content-changed'
  | 'verification'
  | 'review'
  | 'answer-lost'

/** What the common scenarios must know of one platform. */
export interface PlatformRow {
  platformKey: PlatformKey
  /** What a person clicks to publish the finished draft. */
  publishByHand: (window: ClientWindow) => Promise<void>
  /** The task's failure when the platform takes no image. */
  uploadRefused: string
  /** Its posts have the images apart from the text, and no formats. */
  gallery?: boolean
  /** It publishes no article with fewer images. */
  fewestImages?: number
  /** Scenarios that the platform doesn't have, each with the reason. */
  lacks?: Partial<Record<Scenario, string>>
}

export const PLATFORM_ROWS: readonly PlatformRow[] = [
  {
    platformKey: 'zhihu',
    publishByHand: (window) => window.click({ role: 'button', name: '发布' }),
    uploadRefused: 'ZH_IMAGE_INSERT_FAILED',
  },
]
