import { Navigate, Route, Routes } from 'react-router'
import { expect } from 'vitest'
import { page, type Locator } from 'vitest/browser'
import { playLostWrites } from '../../features/testing/lost-answers.tsx'
import { open } from '../../features/testing/open-page.tsx'
import { acknowledge, button } from '../../features/testing/page-steps.tsx'
import { ArticleDetailPage } from './articles/detail/ArticleDetailPage.tsx'
import { CommandPage } from './commands/CommandPage.tsx'
import { ImageTextCreatePage } from './image-text/ImageTextCreatePage.tsx'
import { ImageTextWorkDetailPage } from './image-text/ImageTextWorkDetailPage.tsx'

const articlePage = () => (
  <Routes>
    <Route path="/generation/articles" element="文章列表" />
    <Route path="/generation/:id" element={<ArticleDetailPage />} />
    <Route path="*" element={<Navigate to="/generation/article-6" />} />
  </Routes>
)
const workPage = () => (
  <Routes>
    <Route path="/works/:workId" element={<ImageTextWorkDetailPage />} />
    <Route path="*" element={<Navigate to="/works/work-3" />} />
  </Routes>
)

const deletion = button('删除草稿')
const deleteArticle = async () => {
  await deletion.click()
  await button('确认删除').click()
}
const makeDraft = button('转平台发布草稿')
const draftLink = page.getByRole('link', { name: '打开这篇草稿' })
const caption = page.getByLabelText('抖音图文标题 / 文案')
const makeCode = button('生成抖音发布二维码')
const metaPrompt = page.getByRole('textbox', { name: '本账号元提示词' })
const saveMetaPrompt = button('保存元提示词')

/** Waits until one of them is there: the write has gone through, or the user is to decide. */
const either = (done: Locator, isOpen: Locator) =>
  expect.poll(() => done.query() ?? isOpen.query()).toBeTruthy()
const openOutcome = page.getByText('可能已经生效')

const topic = page.getByLabelText('选题（画面主题）')
const orderWork = async () => {
  if (topic.element().matches(':enabled')) {
    await topic.fill('秋天护嗓')
    await page.getByLabelText('成品标题').fill('三件事')
    await page.getByRole('textbox', { name: '要点 1' }).fill('多喝温水')
  }
  await page.getByRole('button', { name: /^开始生成|^重试原订单$/u }).click()
}

playLostWrites({
  'syncing an article': {
    write: 'POST /api/generation/:id/confirm-client',
    as: 'user',
    page: articlePage,
    act: () => button('同步到桌面端').click(),
    async next() {
      await acknowledge('可能已经生效')
      await expect.element(button('推送到官网')).toBeEnabled()
      const again = button('同步到桌面端')
      if (again.element().matches(':enabled')) await again.click()
    },
    stored: ({ store }) => store.articles.get('article-6')?.clientConfirmed,
    becomes: true,
  },
  'deleting an article': {
    write: 'DELETE /api/generation/:id',
    as: 'user',
    page: articlePage,
    act: deleteArticle,
    async next() {
      const list = page.getByText('文章列表', { exact: true })
      await either(list, openOutcome)
      if (openOutcome.query()) {
        await acknowledge('可能已经生效')
        await deleteArticle()
      }
      await expect.element(list).toBeVisible()
    },
    stored: ({ store }) => store.articles.has('article-6'),
    becomes: false,
  },
  'making a draft of a work': {
    write: 'POST /api/image-text/works/:id/xiaohongshu-draft',
    as: 'user',
    page: workPage,
    act: () => makeDraft.click(),
    async next() {
      await either(draftLink, openOutcome)
      if (!draftLink.query()) await makeDraft.click()
      await expect.element(draftLink).toBeVisible()
    },
    stored: ({ store }) =>
      [...store.articles.values()].filter(({ planName }) => planName === '图文作品').length,
    becomes: 1,
    whenLeft: 1,
  },
  'a code for Douyin, whose caption is then corrected': {
    write: 'POST /api/image-text/works/:id/douyin-shares',
    as: 'user',
    page: workPage,
    given: ({ store }) =>
      Object.assign(store.douyinApp, { enabled: true, clientKey: 'key', clientSecret: 'secret' }),
    async act({ faults }) {
      await button('抖音扫码发布').click()
      await caption.fill('净水壶 9 元')
      // Nor can it be seen what became of it.
      faults.add('GET /api/image-text/works/:id/douyin-shares', { kind: 'refused', status: 503 })
      await makeCode.click()
    },
    async next() {
      await expect.element(openOutcome).toBeVisible()
      await caption.fill('净水壶 99 元')
      await makeCode.click()
      await expect.element(page.getByLabelText('抖音扫码发布二维码')).toBeVisible()
      await expect.element(page.getByText('文案预览：净水壶 99 元')).toBeVisible()
    },
    stored: ({ store }) => [...store.douyinShares.values()].at(-1)?.title,
    becomes: '净水壶 99 元',
  },
  'a paid work, its page left before the next try': {
    write: 'POST /api/image-text/generations',
    as: 'user',
    page: () => <ImageTextCreatePage />,
    act: orderWork,
    async next() {
      await expect.element(button('重试原订单')).toBeEnabled()
      await open(<ImageTextCreatePage />)
      await orderWork()
      await expect.element(page.getByText('本次生成进度')).toBeVisible()
    },
    stored: ({ store }) =>
      store.paidRequests.filter(({ request }) => request.topic === '秋天护嗓').length,
    becomes: 1,
  },
  'saving the meta prompt': {
    write: 'PUT /api/command/prompt-template',
    as: 'user',
    page: () => <CommandPage />,
    async act() {
      await page.getByText('本账号元提示词').first().click()
      await metaPrompt.fill('先给结论')
      await saveMetaPrompt.click()
    },
    async next() {
      await expect.element(metaPrompt).toBeEnabled()
      await metaPrompt.fill('先给结论。')
      await saveMetaPrompt.click()
      await expect.element(page.getByText('当前内容来源：本账号配置')).toBeVisible()
    },
    stored: ({ store }) => [...store.metaPrompts.values()].map(({ text }) => text),
    becomes: ['先给结论。'],
  },
})
