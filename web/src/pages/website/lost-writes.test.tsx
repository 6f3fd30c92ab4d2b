import { Navigate, Route, Routes } from 'react-router'
import { page } from 'vitest/browser'
import { websiteOf } from '../../../../service/families/website/website-records.ts'
import { DEMO_IDS } from '../../../../service/seed/accounts.ts'
import type { Store } from '../../../../service/store.ts'
import { playLostWrites } from '../../features/testing/lost-answers.tsx'
import { acknowledge, button, field, see } from '../../features/testing/page-steps.tsx'
import { DomainAdminPage } from './DomainAdminPage.tsx'
import { WebsitePreviewPage } from './preview/WebsitePreviewPage.tsx'
import { agree } from './testing.tsx'
import { WebsitePage } from './WebsitePage.tsx'

const tab = (name: string) => () => (
  <Routes>
    <Route path="/website" element={<WebsitePage />} />
    <Route path="*" element={<Navigate replace to={`/website?tab=${name}`} />} />
  </Routes>
)
const website = ({ store }: { store: Store }) => websiteOf(store, DEMO_IDS.user)
const requestsFor = ({ store }: { store: Store }, domain: string) =>
  [...store.domainRequests.values()].filter((request) => request.domain === domain).length

/** Closes the dialog that says how the save has ended, and answers whether it is done. */
const settledSave = async () => {
  await see(/^已保存$|可能已经生效/u)
  const isDone = page.getByText('已保存', { exact: true }).query() !== null
  await acknowledge(isDone ? '已保存' : '可能已经生效')
  return isDone
}

const profileText = page.getByRole('textbox', { name: '企业简介内容' })
const writeProfile = async (text: string) => {
  if (button('编辑').query()) await button('编辑').click()
  await profileText.fill(text)
  await button('保存企业简介').click()
}

playLostWrites({
  'the company profile, written on after its first save': {
    write: 'PUT /api/website/company-profile',
    as: 'user',
    page: tab('about'),
    act: () => writeProfile('先写的'),
    async next() {
      await see(/企业简介保存成功|可能已经生效/u)
      await writeProfile('先写的，再写的')
    },
    stored: (service) => website(service).profile.content,
    becomes: '<h2>先写的，再写的</h2>',
  },

  'publishing what the preview shows': {
    write: 'POST /api/website/publish',
    as: 'user',
    page: () => <WebsitePreviewPage />,
    given: (service) =>
      Object.assign(website(service), {
        profile: { content: '<p>待发布</p>', version: 3 },
        // Each picture of the preview is read by itself.
        banners: [],
        products: [],
        videos: [],
        gallery: { categories: [], imageIds: [] },
      }),
    async act() {
      await button('发布已预览内容（免费）').click()
      await agree('发布')
    },
    async next() {
      await see(/官网已发布，|发布结果未确认/u)
      if (page.getByText('官网已发布，').query()) return
      await button('发布已预览内容（免费）').click()
      await agree('发布')
    },
    stored: (service) => website(service).published?.revision,
    becomes: 6,
  },

  'a subdomain, which takes the place of the address at once': {
    write: 'POST /api/website/domain-requests/platform',
    as: 'user',
    page: tab('status'),
    async act() {
      await field('子域名前缀').fill('water')
      await button('立即开通').click()
    },
    async next() {
      if (!(await settledSave())) await button('立即开通').click()
      await see('当前使用：water.vyr-site.example')
    },
    stored: (service) => [website(service).domain, requestsFor(service, 'water.vyr-site.example')],
    becomes: ['water.vyr-site.example', 1],
  },

  'a request to bind a domain': {
    write: 'POST /api/website/domain-requests',
    as: 'user',
    page: tab('status'),
    given: ({ store }) => store.domainRequests.clear(),
    async act() {
      await field('自定义域名').fill('www.new.example')
      await button('提交绑定申请').click()
    },
    async next() {
      if (!(await settledSave())) await button('提交绑定申请').click()
    },
    stored: (service) => requestsFor(service, 'www.new.example'),
    becomes: 1,
  },

  'the settings of the promotion, changed on after their first save': {
    write: 'PUT /api/website/promotion/settings',
    as: 'user',
    page: tab('promotion'),
    async act() {
      await field('百度站点域名').fill('first.example')
      await button('保存推广配置').click()
    },
    async next() {
      await see(/推广配置已保存|可能已经生效/u)
      await field('百度站点域名').fill('second.example')
      await button('保存推广配置').click()
    },
    stored: ({ store }) => store.promotions.get(DEMO_IDS.user)?.settings.baiduSite,
    becomes: 'second.example',
  },

  'a banner, written on after its first save': {
    write: 'PUT /api/website/banners',
    as: 'user',
    page: tab('banners'),
    async act() {
      await field('Banner 标题 1').fill('先写的')
      await button('保存Banner配置').click()
    },
    async next() {
      await settledSave()
      await field('Banner 标题 1').fill('先写的，再写的')
      await button('保存Banner配置').click()
      await acknowledge('已保存')
    },
    stored: (service) => website(service).banners[0]?.title,
    becomes: '先写的，再写的',
  },

  'a new product, beside an edit that stays': {
    write: 'PUT /api/website/categories',
    as: 'user',
    page: tab('categories'),
    async act() {
      await field('产品名称').first().fill('改过的名称')
      await field('输入产品名称').fill('软水机')
      await button('新增产品').click()
    },
    async next() {
      if (!(await settledSave())) await button('新增产品').click()
    },
    stored: (service) =>
      website(service)
        .products.map(({ name }) => name)
        .filter((name) => ['改过的名称', '软水机'].includes(name)),
    becomes: ['改过的名称', '软水机'],
    whenLeft: ['改过的名称', '软水机'],
  },

  'the verdict on a domain, with its note': {
    write: 'PUT /api/domain-requests/:id',
    as: 'platform',
    page: () => <DomainAdminPage />,
    given: ({ store }) => {
      const [request] = [...store.domainRequests.values()].filter(
        ({ status }) => status === 'pending',
      )
      store.domainRequests.clear()
      store.domainRequests.set(request!.id, request!)
    },
    async act() {
      await page.getByPlaceholder('填写处理说明').first().fill('已配置证书')
      await button('标记处理中').click()
    },
    async next() {
      await see(/处理进度已更新|可能已经生效/u)
      // The note is still there, typed or stored.
      if (page.getByText('可能已经生效').query()) await button('标记处理中').click()
    },
    stored: ({ store }) => {
      const [request] = store.domainRequests.values()
      return [request?.status, request?.adminNote, request?.version]
    },
    becomes: ['processing', '已配置证书', 2],
  },
})
