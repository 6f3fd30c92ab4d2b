import type { Page } from 'playwright-core'
import type { DemoService } from '../../../service/app.ts'
import { DEMO_IDS } from '../../../service/seed/accounts.ts'
import { failing, loading, press, type Scenes } from '../scene.ts'

const design = '/website?tab=design'
const painted = (page: Page) => page.locator('iframe[style*="z-index: 1"]').last().waitFor()

function emptyAccount({ store }: DemoService): void {
  store.websites.delete(DEMO_IDS.user)
  store.brandProfiles.clear()
  store.knowledge.clear()
  store.albumImages.clear()
}

function longTexts({ store }: DemoService): void {
  for (const page of store.websites.get(DEMO_IDS.user)?.draft?.design.pages ?? []) {
    page.title = page.title.repeat(8)
    for (const section of page.sections) section.title = section.title.repeat(6)
  }
}

/** This template leaves the ground to the browser. */
function withoutGround({ store }: DemoService): void {
  const { draft, published } = store.websites.get(DEMO_IDS.user) ?? {}
  for (const state of [draft, published]) if (state?.design) state.design.style = 'minimal'
}

export const scenes: Scenes = {
  design: { path: design, act: painted },
  'design-modules': {
    path: design,
    act: async (page) => {
      await press(page, '定位编辑')
      await press(page, '对照最新正文')
      await page.getByLabel('标题', { exact: true }).first().fill('大家常问的问题')
      await page.locator('iframe[srcdoc*="大家常问"][style*="z-index: 1"]').waitFor()
    },
  },
  'design-overtaken': {
    path: design,
    async act(page, { store }) {
      await painted(page)
      await press(page, '森林绿')
      const website = store.websites.get(DEMO_IDS.user)!
      website.draft!.design.style = 'minimal'
      website.version += 1
      await press(page, '保存草稿')
      await page.getByText('您的修改尚未保存').waitFor()
      await page.locator('iframe[srcdoc*="#273a30"][style*="z-index: 1"]').waitFor()
    },
  },
  'design-long': { path: design, arrange: longTexts, act: painted },
  'design-empty': { path: design, arrange: emptyAccount, whole: true },
  'design-loading': { path: design, arrange: loading('GET /api/website/design') },
  'design-failed': { path: design, arrange: failing('GET /api/website/design') },
  templates: {
    path: design,
    arrange: emptyAccount,
    act: async (page) => {
      await press(page, '浏览模板库')
      await page.getByRole('dialog').getByText('现代极简').click()
      await page.locator('iframe[srcdoc*="background: none"][style*="z-index: 1"]').waitFor()
    },
  },
  profile: { path: '/website?tab=about', act: (page) => press(page, '编辑') },
  banners: { path: '/website?tab=banners', act: (page) => press(page, '选图') },
  photos: { path: '/website?tab=gallery' },
  links: { path: '/website?tab=links' },
  'links-failed': { path: '/website?tab=links', arrange: failing('GET /api/website/links') },
  'design-no-ground': { path: design, arrange: withoutGround, act: painted },
  'unified-preview': { path: '/website/preview', arrange: withoutGround, act: painted },
  'public-site': {
    path: `/site/${DEMO_IDS.user}`,
    arrange: withoutGround,
    as: 'nobody',
    act: (page) => page.frameLocator('iframe').getByRole('heading', { level: 1 }).waitFor(),
  },
}
