import type { PlatformKey } from '../../bridge/platforms.ts'
import type { Client } from '../client/client.ts'
import { SHOOTING_DATE, untilStagedGuard, type TaskWish } from '../client/publishing.ts'
import type { ClientWindow } from '../client/window.ts'

export type Scenario =
  | 'old-draft'
  | 'upload-refused'
  | 'content-changed'
  | 'login-ended'
  | 'verification'
  | 'review-passed'
  | 'review-rejected'
  | 'answer-lost'

/** What the common scenarios must know of one platform. */
export interface PlatformRow {
  platformKey: PlatformKey
  /** What a person clicks to publish the finished draft. */
  publishByHand: (window: ClientWindow, client: Client) => Promise<void>
  /** The task's failure when the platform takes no image. */
  uploadRefused: string
  /** Its posts have the images apart from the text, and no formats. */
  gallery?: boolean
  /** It publishes no article with fewer images. */
  fewestImages?: number
  /** What the platform's form must have been told besides the article. */
  fields?: object
  /** The list of posts that follows a publication. Without one, only a post's own page tells of it. */
  list?: string
  /** The client finds a post by itself although the editor never heard of it. */
  findsLostPost?: boolean
  /** Whatever draft it restores is cleared, and the article written in its place. */
  replacesOldDraft?: boolean
  /** Its publish button only leads to a second one, which needs a permission of its own. */
  confirms?: boolean
  /** Other ways in which its site behaves. With each set an article goes out once. */
  variants: readonly { of: readonly string[]; wish?: TaskWish }[]
  /** A known fault that keeps its publications from going out every time. Their tests wait for the mend. */
  knownFault?: string
  /** Scenarios that the platform doesn't have, each with the reason. */
  lacks?: Partial<Record<Scenario, string>>
}

const clickPublish = (window: ClientWindow) => window.click({ role: 'button', name: '发布' })

const publishAndConfirm = (name: string) => async (window: ClientWindow, client: Client) => {
  await clickPublish(window)
  await untilStagedGuard(client, { allowedStep: 'confirmation', matches: true })
  await window.click({ role: 'button', name })
}

export const PLATFORM_ROWS: readonly PlatformRow[] = [
  {
    platformKey: 'zhihu',
    publishByHand: clickPublish,
    uploadRefused: 'ZH_IMAGE_INSERT_FAILED',
    findsLostPost: true,
    variants: [{ of: ['writing-assistant', 'confirm-dialog'] }],
  },
  {
    platformKey: 'csdn',
    async publishByHand(window) {
      await window.click('.btn-publish')
      await window.click({ role: 'button', name: '添加文章标签' })
      await window.click({ css: '.el-tag', name: '经验分享' })
      await window.click({ role: 'button', name: '关闭' })
      await window.click({ role: 'button', name: '发布文章', within: { role: 'dialog' } })
    },
    uploadRefused: 'CSDN_IMAGE_INSERT_FAILED',
    fields: { tags: { length: 1 } },
    variants: [
      {
        of: ['template-dialog', 'tag-category-first', 'opens-article'],
        // The editor's preview shows this link, which must not be taken for the result.
        wish: { link: 'https://blog.csdn.net/other/article/details/1' },
      },
    ],
  },
  {
    platformKey: 'ctrip',
    publishByHand: clickPublish,
    uploadRefused: 'CTRIP_IMAGE_UPLOAD_FAILED',
    gallery: true,
    fewestImages: 1,
    fields: { date: SHOOTING_DATE, place: { name: '示例净水科技有限公司' } },
    list: '/publish/contentManagement',
    variants: [
      { of: ['entry-button', 'preview-addresses', 'success-panel'] },
      { of: ['confirm-dialog', 'opens-travel-note'] },
    ],
  },
  {
    platformKey: 'netease',
    publishByHand: clickPublish,
    uploadRefused: 'NE_IMAGE_UPLOAD_FAILED',
    list: '/subscribe_v4/index.html#/content-manage',
    variants: [{ of: ['blank-start', 'confirm-dialog', 'result-link'] }],
  },
  {
    platformKey: 'baijiahao',
    publishByHand: publishAndConfirm('确认发布'),
    uploadRefused: 'BJH_IMAGE_UPLOAD_FAILED',
    fewestImages: 1,
    list: '/builder/rc/content',
    replacesOldDraft: true,
    confirms: true,
    variants: [
      { of: ['script-reset', 'promotion', 'input-on-click', 'background-preview', 'crop-pending'] },
    ],
  },
  {
    platformKey: 'bilibili',
    publishByHand: clickPublish,
    uploadRefused: 'BL_IMAGE_UPLOAD_FAILED',
    knownFault:
      'on a busy machine an image may miss its file input, and a run has hung after its grant',
    list: '/platform/upload-manager/opus',
    replacesOldDraft: true,
    variants: [],
  },
  {
    platformKey: 'dayu',
    publishByHand: publishAndConfirm('确认发表'),
    uploadRefused: 'DY_IMAGE_UPLOAD_FAILED',
    list: '/dashboard/contents',
    replacesOldDraft: true,
    confirms: true,
    variants: [
      { of: ['two-covers'], wish: { images: 2 } },
      { of: ['cover-by-upload'], wish: { images: 1 } },
    ],
    lacks: {
      'login-ended': 'its home page takes the sign-in, and a run tells one only by its address',
    },
  },
]
