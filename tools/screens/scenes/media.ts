import type { DemoService } from '../../../service/app.ts'
import { addVideoTask } from '../../../service/families/publishing/douyin-videos.ts'
import type { PublishTask } from '../../../service/families/publishing/publish-tasks.ts'
import { DEMO_CLIP } from '../../../service/seed/demo-clip.ts'
import { drawPicture } from '../../../service/support/pictures/pictures.ts'
import {
  answering,
  failing,
  loading,
  pressExactly,
  pressing,
  type Scene,
  type Scenes,
} from '../scene.ts'

const album = { path: '/enterprise-album' }
const library = { path: '/enterprise-videos' }
const tab = { path: '/publishing?media=video', as: 'client' } as const
const settings = { path: '/system-config/douyin' }
const CONTEXT = 'GET /api/publishing/douyin-videos/context'

const CLIP = {
  name: '新品发布会.mp4',
  mimeType: 'video/mp4',
  buffer: Buffer.from(DEMO_CLIP.base64, 'base64'),
}

const withAllImages =
  (...names: string[]): Scene['act'] =>
  async (page) => {
    await page.getByLabel('选择当前结果中的全部图片').check()
    await pressing(...names)(page)
  }

const ended = { attempt: 1, finishedAt: new Date().toISOString() }

const TASK_STATES: Partial<PublishTask>[] = [
  {
    ...ended,
    status: 'published',
    progress: 100,
    verification: 'client-reported',
    publishedUrl: 'https://www.douyin.com/video/7400000000000000001',
  },
  { status: 'queued' },
  { status: 'running', attempt: 1 },
  { status: 'submitting', attempt: 1 },
  { ...ended, status: 'uncertain', error: '点击发布后没有等到平台回应' },
  { ...ended, status: 'failed', error: '视频上传中断' },
  { ...ended, status: 'cancelled' },
]

/** The first videos get a task each, in every state that there is. */
function addTasks({ store }: DemoService) {
  const account = [...store.platformAccounts.values()].find((one) => one.platformKey === 'douyin')!
  const wish = { mode: 'queue', declareAI: false, scheduledAt: store.now().toISOString() } as const
  for (const [index, state] of TASK_STATES.entries()) {
    Object.assign(
      addVideoTask(store, store.videos.get(`video-${index + 1}`)!, account, wish),
      state,
    )
  }
}

export const scenes: Scenes = {
  album: { ...album, whole: true },
  'album-loading': { ...album, arrange: loading('GET /api/album/list') },
  'album-failed': { ...album, arrange: failing('GET /api/album/list') },
  'album-empty': { ...album, arrange: ({ store }) => store.albumImages.clear() },
  'album-preview': { ...album, act: pressing('预览图片：产品图 1') },
  'album-material': { ...album, act: pressing('素材信息：产品图 2') },
  'album-batch': { ...album, act: withAllImages('批量设置分类/标签') },
  'album-price': { ...album, act: withAllImages('处理图片描述') },
  'album-interrupted': {
    ...album,
    arrange: (service) => {
      failing('POST /api/album/descriptions')(service)
      failing('POST /api/album/upload')(service)
    },
    act: async (page, service) => {
      await withAllImages('处理图片描述', '生成描述')?.(page, service)
      await page.getByRole('dialog').waitFor({ state: 'detached' })
      await page.locator('#album-file').setInputFiles({ ...CLIP, name: '门店.png' })
      await pressExactly(page, '知道了')
    },
  },

  videos: { ...library, whole: true },
  'videos-loading': { ...library, arrange: loading('GET /api/videos') },
  'videos-failed': { ...library, arrange: failing('GET /api/videos') },
  'videos-empty': { ...library, arrange: answering('GET /api/videos', []) },
  'videos-uploading': {
    ...library,
    act: async (page) => {
      // The picture would wait for a real transfer to end. This one stops halfway, unsent.
      await page.evaluate(`XMLHttpRequest.prototype.send = function ({ size }) {
        this.upload.dispatchEvent(new ProgressEvent('progress', { loaded: size / 2, total: size }))
      }; undefined`)
      await page.locator('#enterprise-video-file').setInputFiles(CLIP)
      await pressExactly(page, '开始上传')
      await page.getByText('取消上传').waitFor()
    },
  },
  'videos-first': {
    ...album,
    as: 'shop',
    act: async (page) => {
      const picture = {
        name: '门店.png',
        mimeType: 'image/png',
        buffer: Buffer.from(drawPicture(3)),
      }
      await page.locator('#album-file').setInputFiles([picture, { ...picture, name: '车间.png' }])
      await page.getByRole('img', { name: '车间.png' }).first().waitFor()
      await page.getByRole('link', { name: '企业视频' }).click()
      await page.locator('#enterprise-video-file').setInputFiles(CLIP)
      await pressExactly(page, '开始上传')
      await pressExactly(page, '知道了')
    },
  },
  'videos-player': { ...library, act: pressing('播放') },
  'videos-edit': { ...library, act: pressing('编辑', '从相册选图') },
  'videos-publish': {
    ...library,
    act: (page) => page.getByRole('button', { name: '发布到抖音', exact: true }).nth(4).click(),
  },
  'videos-publish-failed': { ...library, arrange: failing(CONTEXT), act: pressing('发布到抖音') },

  douyin: { ...tab, arrange: addTasks, whole: true },
  'douyin-failed': { ...tab, arrange: failing(CONTEXT) },
  'douyin-empty': { ...tab, arrange: answering(CONTEXT, { canUpload: true }) },
  'douyin-batch': {
    ...tab,
    arrange: addTasks,
    act: async (page) => {
      for (const index of [0, 4, 7])
        await page.getByLabel('选择', { exact: true }).nth(index).check()
      await pressExactly(page, '批量发布所选（3）')
      await page.getByLabel('定时排期发布').check()
    },
  },

  'share-tested': {
    ...settings,
    whole: true,
    arrange: ({ store }) =>
      Object.assign(store.douyinApp, { enabled: true, clientKey: 'awdemo', clientSecret: 'demo' }),
    act: pressing('测试连通性'),
  },
  'share-failed': { ...settings, arrange: failing('GET /api/settings/douyin-share') },
}
