/*
 * Pictures credits, media balances and the official media desk, from choosing an article to
 * settling an order by hand. The helpers form a chain: choosing an article leads to the quote, and
 * the quote to submitting it. Each one that opens something waits for a text or an item in it, so
 * callers can act at once. Refused routes produce the states in which an outcome has to be
 * checked.
 */
import type { Page } from 'playwright-core'
import { answering, failing, loading, press, type Scenes } from '../scene.ts'

const news = '/official-media/news'
const progress = '/official-media/progress'
const admin = '/official-media-management'
const supplier = '/system-config/media-api'

const CREDITS = 'GET /api/credits/transactions'
const CATALOGUE = 'GET /api/official-media/media/*'
const ORDERS = 'GET /api/official-media/orders'

/**
 * `check` leaves a box that is already ticked as it is, where a click would clear it.
 */
const tick = (page: Page, name: string) => page.getByRole('checkbox', { name }).check()

/**
 * Rows count from 0, so this ticks the second to fourth rows and skips the top one. It then picks
 * the second article in the region that the button opens.
 */
async function chooseArticle(page: Page) {
  for (const row of [1, 2, 3]) await page.getByRole('row').nth(row).getByRole('checkbox').check()
  await press(page, '选择稿件')
  await page.getByRole('region', { name: '选择稿件' }).getByRole('listitem').nth(1).click()
}

/**
 * Waits for the balance because the quote comes from the service; the next steps need the finished
 * quote.
 */
async function openQuote(page: Page) {
  await chooseArticle(page)
  await press(page, '获取报价并核对')
  await page.getByText('当前可用媒体余额').waitFor()
}

/**
 * The row counts from 0, so 4 means the fifth order. Looking only inside the named list keeps
 * other lists on the page from shifting the count.
 */
async function openOrder(page: Page, row: number) {
  const rows = page.getByRole('list', { name: '投稿记录' }).getByRole('listitem')
  await rows.nth(row).getByRole('button').first().click()
  await page.getByText('处理记录').waitFor()
}

/**
 * Narrows the accounts by search first, since the button pressed is the first with that name. It
 * ends when the dialog shows an entry.
 */
async function openLedger(page: Page, name: string) {
  await page.getByRole('searchbox').first().fill('13800000004')
  await press(page, name)
  await page.getByRole('dialog').getByRole('listitem').first().waitFor()
}

export const scenes: Scenes = {
  'credits-loading': { path: '/credits', arrange: loading(CREDITS) },
  'credits-empty': {
    path: '/credits',
    arrange: answering(CREDITS, { items: [], total: 0, page: 1, pageSize: 10 }),
  },
  'ledger-failed': { path: '/media-balance', arrange: failing('GET /api/media-balance/*') },
  'credit-dialog': { path: '/account-management', act: (page) => openLedger(page, '算力明细') },
  'media-dialog': { path: '/account-management', act: (page) => openLedger(page, '媒体明细') },

  desk: { path: news },
  'desk-self-media': {
    path: '/official-media/wemedia',
    // Opens the extra conditions, then presses the first button whose name holds the channel and
    // the currency sign.
    act: async (page) => {
      await press(page, '更多条件')
      await press(page, '头条 ¥')
    },
  },
  'desk-closed': {
    path: '/official-media/overseas',
    // Turns the desk off in the store before the page asks for its settings.
    arrange: ({ store }) => Object.assign(store.officialMedia.settings, { enabled: false }),
  },
  'desk-long': {
    path: news,
    // Lengthens every medium in place: names become nine times as long, and the ten characters of
    // the remark become 300.
    arrange: ({ store }) => {
      for (const medium of store.officialMedia.catalogue.values()) {
        Object.assign(medium, {
          name: medium.name.repeat(9),
          remark: '不接医疗功效类内容。'.repeat(30),
        })
      }
    },
  },
  'desk-failed': { path: news, arrange: failing(CATALOGUE) },
  article: { path: news, act: chooseArticle },
  quote: { path: news, act: openQuote },
  'in-doubt': {
    path: news,
    arrange: failing('POST /api/official-media/submit'),
    // Only the submission is refused, so the quote still works. The steps go through the
    // confirmation and stop at the notice that the result is uncertain.
    act: async (page) => {
      await openQuote(page)
      await tick(page, '已核对稿件')
      await press(page, '提交并冻结额度')
      await page.getByText('操作结果待确认').waitFor()
    },
  },

  orders: { path: progress, whole: true },
  'orders-empty': { path: progress, as: 'shop' },
  'orders-failed': { path: progress, arrange: failing(ORDERS) },
  'order-commands': { path: progress, act: (page) => openOrder(page, 4) },
  fulfilment: { path: admin, act: (page) => page.getByRole('tab', { name: '人工履约' }).click() },
  'fulfilment-complete': {
    path: admin,
    // The tab must be open before `openOrder` looks for the list. It opens the fourth order and
    // then the form for settling it.
    act: async (page) => {
      await page.getByRole('tab', { name: '人工履约' }).click()
      await openOrder(page, 3)
      await press(page, '确认发布并结算')
    },
  },

  'resource-editor': { path: admin, act: (page) => press(page, '编辑') },
  'resource-look-up': {
    path: admin,
    arrange: failing('PATCH /api/official-media/admin/resources/*'),
    // Saving fails on each attempt, but the fault covers only `PATCH`, so the refresh afterwards
    // can still read the resource. The picture shows the choice to end the check.
    act: async (page) => {
      await press(page, '编辑')
      await press(page, '核对媒体资源')
      await tick(page, '已核对价格')
      await press(page, '确认保存媒体')
      await press(page, '刷新并核对这项媒体')
      await page.getByText('结束目录核对').waitFor()
    },
  },
  import: { path: admin, act: (page) => press(page, '导入价目表') },
  'batch-markup': {
    path: admin,
    // Chooses tiers before asking for the preview, then waits for the summary of what would
    // change.
    act: async (page) => {
      await press(page, '批量差价')
      await page.getByLabel('调整方式').selectOption('tiers')
      await press(page, '预览')
      await page.getByText('将修改').waitFor()
    },
  },
  'supplier-check': {
    path: supplier,
    // Queries the balance, flips the switch and saves, in that order, so the save includes the
    // flipped switch.
    act: async (page) => {
      await press(page, '查询供应商余额')
      await page.getByRole('switch').click()
      await press(page, '保存配置')
    },
  },
}
