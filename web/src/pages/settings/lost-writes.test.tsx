import { expect } from 'vitest'
import { page } from 'vitest/browser'
import { DEMO_IDS } from '../../../../service/seed/accounts.ts'
import { playLostWrites } from '../../features/testing/lost-answers.tsx'
import { button, field, see } from '../../features/testing/page-steps.tsx'
import { ArticleApiSettingsPage } from './ArticleApiSettingsPage.tsx'
import { CreditCostSettingsTab } from './channel/CreditCostSettingsTab.tsx'
import { DesktopUpdatePolicyTab } from './channel/DesktopUpdatePolicyTab.tsx'
import { PlatformBrandTab } from './channel/PlatformBrandTab.tsx'

const AGENT = 'agent'
const savePrices = button('保存配置')

const isRequestListed = () => button('已有申请待处理').query() !== null
const isRequestOffered = () => button('提交绑定申请').query()?.matches(':enabled')
/** Once the page knows what became of the first request. */
async function requestUnlessListed() {
  await expect.poll(() => isRequestListed() || isRequestOffered()).toBe(true)
  if (!isRequestListed()) await button('提交绑定申请').click()
}

playLostWrites({
  'the price of an article': {
    write: 'PUT /api/credits/costs',
    as: AGENT,
    page: () => <CreditCostSettingsTab role={AGENT} />,
    async act() {
      await page.getByLabelText('内容生成', { exact: true }).fill('12')
      await savePrices.click()
    },
    next: () => savePrices.click(),
    stored: ({ store }) => store.creditCosts.get(DEMO_IDS.agent)?.generation,
    becomes: 12,
    whenLeft: 12,
  },
  'the notes of an update, and then more of them': {
    write: 'PUT /api/settings/desktop-update',
    as: 'platform',
    page: () => <DesktopUpdatePolicyTab />,
    async act() {
      await field('本次升级说明').fill('初稿')
      await button('保存升级信息').click()
    },
    async next() {
      await field('本次升级说明').fill('初稿，已校对')
      await button('保存升级信息').click()
      await see('升级说明已保存')
    },
    stored: ({ store }) => store.updatePolicy.notes,
    becomes: '初稿，已校对',
  },
  'a request for a sign-in domain': {
    write: 'POST /api/website/domain-requests',
    as: 'agent',
    page: () => <PlatformBrandTab />,
    async act() {
      await field('登录域名').fill('login.qingyuan.example')
      await button('提交绑定申请').click()
    },
    async next() {
      await requestUnlessListed()
      await see('登录域名绑定申请已提交')
    },
    stored: ({ store }) =>
      [...store.domainRequests.values()].filter(({ userId }) => userId === DEMO_IDS.agent).length,
    becomes: 1,
  },
  'the key of a wrong customer, which is then cleared': {
    write: 'PUT /api/desktop/article-settings',
    as: 'client',
    page: () => <ArticleApiSettingsPage />,
    given: ({ store }) => (store.accounts.get(DEMO_IDS.client)!.webAccountId = undefined),
    async act({ store, faults }) {
      await button('保存 Key').click({ trial: true })
      // Nor can it be read what became of it.
      faults.add('GET /api/desktop/article-settings', { kind: 'refused', status: 503 }, 2)
      const [key = ''] = [...store.apiKeys].find(([, { kind }]) => kind === 'article') ?? []
      await page.getByLabelText('文章 API Key').fill(key)
      await button('保存 Key').click()
    },
    next: () => button('清空').click(),
    stored: ({ store }) => store.savedApiKeys.size,
    becomes: 0,
  },
})
