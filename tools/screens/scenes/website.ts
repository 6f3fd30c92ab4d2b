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
  'design-long': { path: design, arrange: longTexts, act: painted },
  'design-empty': { path: design, arrange: emptyAccount, whole: true },
  'design-loading': { path: design, arrange: loading('GET /api/website/design') },
  'design-failed': { path: design, arrange: failing('GET /api/website/design') },
  templates: {
    path: design,
    arrange: emptyAccount,
    act: async (page) => {
      await press(page, '浏览模板库')
      await painted(page)
    },
  },
  profile: { path: '/website?tab=about', act: (page) => press(page, '编辑') },
  banners: { path: '/website?tab=banners', act: (page) => press(page, '选图') },
  photos: { path: '/website?tab=gallery' },
  links: { path: '/website?tab=links' },
  'links-failed': { path: '/website?tab=links', arrange: failing('GET /api/website/links') },
  'unified-preview': { path: '/website/preview', act: painted },
  'public-site': {
    path: `/site/${DEMO_IDS.user}`,
    as: 'nobody',
    act: (page) => page.frameLocator('iframe').getByRole('heading', { level: 1 }).waitFor(),
  },
}
