import type { PlatformKey } from '../../bridge/platforms.ts'
import type { Client } from '../client/client.ts'
import { SHOOTING_DATE, type TaskWish } from '../client/publishing.ts'
import type { ClientWindow } from '../client/window.ts'
import { Person } from './person.ts'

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
  /** For a platform's second row: what it is called, and what all its tasks wish for. */
  kind?: { name: string; wish: TaskWish }
  /** What a person clicks to publish the finished draft. */
  publishByHand: (window: ClientWindow, client: Client) => Promise<void>
  /** The task's failure when the platform takes no image. */
  uploadRefused: string
  /** Its posts have the images apart from the text, and no formats. */
  gallery?: boolean
  /** What stands before the items of a list in its plain text. */
  bullet?: string
  /** Its posts have the images in their places, but no formats. */
  unformatted?: boolean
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
  /** What its guard calls the click that publishes, if not the confirmation. */
  lastStep?: string
  /** Its last click follows one that has passed, so only this notice in the page tells of a change. */
  changeNotice?: string
  /** Only the answer to its one click names the post. A run that can't prove it ends with this failure. */
  unconfirmed?: string
  /** Other ways in which its site behaves. With each set an article goes out once. */
  variants: readonly { of: readonly string[]; wish?: TaskWish }[]
  /** Scenarios that the platform doesn't have, each with the reason. */
  lacks?: Partial<Record<Scenario, string>>
}

const clickPublish = (window: ClientWindow) => window.click({ role: 'button', name: '发布' })

/** The button stands in a closed tree, at the right end of its host. */
export async function clickNotePublish(window: ClientWindow): Promise<void> {
  const { right, y, height } = await window.page<DOMRect>(
    `document.querySelector('xhs-publish-btn').getBoundingClientRect().toJSON()`,
  )
  await window.clickAt({ x: right - 30, y: y + height / 2 })
}

const publishAndConfirm = (name: string) => async (window: ClientWindow) => {
  await clickPublish(window)
  await window.click({ role: 'button', name })
}

const DOUYIN = {
  platformKey: 'douyin',
  publishByHand: clickPublish,
  gallery: true,
  list: '/creator-micro/content/manage',
} as const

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
      await window.click('.mark_selection_box .modal__close-button')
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
    platformKey: 'sohu',
    publishByHand: (window) => window.click('.publish-report-btn.active'),
    uploadRefused: 'SH_IMAGE_INSERT_FAILED',
    list: '/mpfe/v4/contentManagement/first/page',
    variants: [{ of: ['lands-on-list', 'feature-alert', 'confirm-dialog', 'result-link'] }],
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
      {
        of: ['script-reset', 'promotion', 'input-on-click', 'background-preview', 'crop-pending'],
        wish: { untidy: true },
      },
    ],
  },
  {
    platformKey: 'bilibili',
    publishByHand: clickPublish,
    uploadRefused: 'BL_IMAGE_UPLOAD_FAILED',
    list: '/platform/upload-manager/opus',
    replacesOldDraft: true,
    variants: [{ of: ['busy-page'], wish: { images: 1, untidy: true } }],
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
      { of: ['two-covers', 'cover-by-upload'], wish: { images: 1 } },
    ],
  },
  {
    platformKey: 'wechat_mp',
    async publishByHand(window, client) {
      // Their options pass once nobody is notified.
      const last = { role: 'button', name: '继续发表' }
      await new Person(client, window).leadUp([
        '#js_send button',
        '.new_mass_send_dialog .primary',
        last,
      ])
      await window.click(last)
    },
    uploadRefused: 'WX_IMAGE_UPLOAD_FAILED',
    fewestImages: 1,
    fields: { notified: false, grouped: false, scheduled: false },
    // The history opens only with the session's number, which the home page's menu has.
    list: '/',
    replacesOldDraft: true,
    confirms: true,
    lastStep: 'publish-without-notification',
    variants: [
      { of: ['image-dialog', 'service-account', 'lands-on-history'], wish: { images: 2 } },
      { of: ['home-link'] },
    ],
  },
  {
    platformKey: 'toutiao',
    async publishByHand(window) {
      for (const name of ['预览并发布', '确认发布', '确定'])
        await window.click({ role: 'button', name })
    },
    uploadRefused: 'TT_IMAGE_UPLOAD_FAILED',
    fields: { advertise: false, publishWeitoutiao: false, toutiaoFirst: false },
    list: '/profile_v4/graphic/articles',
    replacesOldDraft: true,
    changeNotice: '文章已变化',
    variants: [
      { of: ['cover-by-upload', 'notice-first', 'empty-redirect'], wish: { images: 1 } },
      {
        of: ['three-covers', 'no-advertising', 'direct-publish', 'success-panel'],
        wish: { images: 3 },
      },
    ],
  },
  {
    platformKey: 'xiaohongshu',
    publishByHand: clickNotePublish,
    uploadRefused: 'XHS_IMAGE_UPLOAD_UNCONFIRMED',
    unformatted: true,
    // Without an image a note takes the short way, which has a test of its own.
    fewestImages: 1,
    unconfirmed: 'XHS_PUBLICATION_UNCONFIRMED',
    variants: [{ of: ['start-page', 'tab-chosen', 'new-file-ids', 'heartbeat'] }],
  },
  {
    ...DOUYIN,
    uploadRefused: 'DYC_IMAGE_UPLOAD_FAILED',
    bullet: '• ',
    fewestImages: 1,
    fields: { kind: 'image' },
    variants: [{ of: ['guide-popover', 'second-confirmation'] }],
  },
  {
    ...DOUYIN,
    kind: { name: 'douyin video', wish: { video: {} } },
    uploadRefused: 'DYC_VIDEO_UPLOAD_FAILED',
    fields: { kind: 'video' },
    variants: [{ of: ['cover-required'] }],
  },
]
