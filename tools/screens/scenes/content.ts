/*
 * Pictures the making of content: orders, topics, command templates, articles, and works of image
 * and text. Most scenes need only a path and a few clicks, but those that start a generation wait
 * for a text of the result before they end. Refused or silent routes produce the error and loading
 * states, and the sharing scenes first switch on the Douyin app in the store.
 */
import type { Page } from 'playwright-core'
import type { DemoService } from '../../../service/app.ts'
import { answering, failing, loading, press, type Scenes } from '../scene.ts'

const DRAFT = '/generation/article-6'
const WORK = '/generation/image-text/works/work-3'

/**
 * Changes the scene's own store before the page opens. Both sharing scenes need it, one for the
 * form and the other for the code.
 */
function allowSharing({ store }: DemoService): void {
  Object.assign(store.douyinApp, { enabled: true, clientKey: 'demo', clientSecret: 'demo' })
}

/**
 * Sends an order for one piece of content. The button is found by a pattern that contains the
 * count, so it matches only after exactly one question is ticked.
 */
async function orderFromCommand(page: Page): Promise<void> {
  await page.getByLabel('任务名称 *').fill('品牌词第一轮优化')
  await page.getByLabel('三口之家选购指南').check()
  await press(page, /生成 1 篇内容/u)
}

export const scenes: Scenes = {
  'generation-receipt': {
    path: '/generation',
    whole: true,
    // Opens the second task of the list, as `nth` counts from 0, and waits until its articles are
    // offered.
    act: async (page) => {
      await page.getByText('最近生文任务（').click()
      await page.getByRole('button', { name: '查看任务结果' }).nth(1).click()
      await page.getByText('查看生成文章').waitFor()
    },
  },
  'generation-unsettled': {
    path: '/generation',
    arrange: failing('POST /api/command/generate'),
    // Every attempt to generate is refused with 503. Closing the notice leaves the form in view,
    // as it stands after an unsettled order.
    act: async (page) => {
      await orderFromCommand(page)
      await press(page, '知道了')
    },
  },
  'generation-quick': { path: '/generation', whole: true, act: (page) => press(page, '快速生成') },
  'generation-biomimic': {
    path: '/generation',
    whole: true,
    // Ticking the brand option comes before the choice of knowledge, which takes the third entry
    // whatever its text is.
    act: async (page) => {
      await press(page, '爆文仿生')
      await page.getByLabel('复刻时带入品牌').check()
      await page.getByLabel('用于品牌介绍的知识库').selectOption({ index: 2 })
    },
  },
  'generation-empty': { path: '/generation', arrange: answering('GET /api/command/templates', []) },
  topics: {
    path: '/generation/topics',
    whole: true,
    act: async (page) => {
      await press(page, '家用净水器')
      await page.getByLabel('选择选题').first().check()
    },
  },
  commands: { path: '/command', act: (page) => press(page, /查看指令/u) },
  'commands-failed': { path: '/command', arrange: failing('GET /api/command/templates') },
  'command-editor': {
    path: '/command',
    whole: true,
    // Opens the first template's editor and then starts from the image and text structure.
    act: async (page) => {
      await press(page, '编辑')
      await page.getByText('从图文结构开始').click()
    },
  },
  'command-questions': {
    path: '/command',
    // Goes from the editor into the question picker. The last pattern is anchored, so only a name
    // that begins with these words matches.
    act: async (page) => {
      await press(page, '编辑')
      await press(page, /选择提问词/u)
      await press(page, /^展开家用/u)
    },
  },
  'command-seed': { path: '/command?monitorTask=monitor-1&monitorPlan=optimization-plan-2' },
  articles: {
    path: '/generation/articles',
    // The pattern needs a space after the verb, which leaves out labels that continue without one.
    act: (page) =>
      page
        .getByLabel(/^选择 /u)
        .first()
        .check(),
  },
  'articles-receipt': { path: '/generation/articles?request=generation-2' },
  'articles-loading': {
    path: '/generation/articles',
    arrange: loading('GET /api/generation/list'),
  },
  'articles-failed': { path: '/generation/articles', arrange: failing('GET /api/generation/list') },
  'article-locked': { path: '/generation/article-3' },
  'article-editing': {
    path: DRAFT,
    // The appearance of the source control shows that the editor has loaded.
    act: async (page) => {
      await press(page, '编辑文章')
      await page.getByText('HTML 源码').waitFor()
    },
  },
  'article-optimised': {
    path: DRAFT,
    // The candidate is shown in a frame, which loads apart from the page. So the steps scroll to
    // it and then wait for text inside the frame.
    act: async (page) => {
      await press(page, /开始分析与改写/u)
      await page.getByText('应用预览中的候选稿').scrollIntoViewIfNeeded()
      await page.getByTitle('优化候选稿').contentFrame().getByText('先说结论').waitFor()
    },
  },
  'image-text-order': {
    path: '/generation/image-text',
    whole: true,
    // Fills in topic, title and first point before ordering, and ends as soon as the progress
    // appears, not when the work is done.
    act: async (page) => {
      await page.getByLabel('选题（画面主题）').fill('秋天护嗓的三个小知识')
      await page.getByLabel('成品标题').fill('秋天护嗓三件事')
      await page.getByLabel('要点 1').fill('多喝温水')
      await press(page, /开始生成/u)
      await page.getByText('本次生成进度').waitFor()
    },
  },
  work: { path: WORK },
  'work-in-studio': { path: '/studio/works/work-3', as: 'user' },
  'douyin-form': { path: WORK, arrange: allowSharing, act: (page) => press(page, '抖音扫码发布') },
  'douyin-code': {
    path: WORK,
    arrange: allowSharing,
    // Opens the form as `douyin-form` does, asks for the code and waits until it is drawn.
    act: async (page) => {
      await press(page, '抖音扫码发布')
      await press(page, '生成抖音发布二维码')
      await page.getByLabel('抖音扫码发布二维码').waitFor()
    },
  },
}
