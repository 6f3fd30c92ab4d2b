/*
 * Pictures the brand's dashboard, keywords, questions and knowledge. `states` gives each list the
 * same five situations, and the scenes after it add forms, dialogs and flows of several steps.
 * Long texts are written into the store, while failures and the year of monitoring are replies set
 * for a route.
 */
import type { DemoService } from '../../../service/app.ts'
import { answering, failing, loading, press, type Scenes } from '../scene.ts'

const WORDS = '/brand-keywords'
/**
 * 28 characters four times over, so 112 in all.
 */
const LONG = '适合三口之家长期使用并且滤芯容易更换的厨下式反渗透净水器'.repeat(4)

function longTexts({ store }: DemoService) {
  // Returns the stored object itself, so assigning to it changes the store. For an empty map it
  // returns a fresh object, and the assignment has no effect.
  const first = <T extends object>(records: Map<string, T>) => [...records.values()][0] ?? {}
  Object.assign(first(store.keywords), { keyword: LONG })
  // Cuts the 112 characters to 100 for this field, while the keyword and the knowledge titles get
  // the full length.
  Object.assign(first(store.affixes), { word: LONG.slice(0, 100) })
  for (const item of store.knowledge.values()) item.title = LONG
}

/** A year of monitoring, with a day now and then on which no engine answered. */
const YEAR = Array.from({ length: 365 }, (_, day) => ({
  date: new Date(Date.UTC(2025, 0, day + 1)).toISOString().slice(5, 10),
  visibility: Math.round(20 + day / 8 + 4 * Math.sin(day / 5)),
  citations: Math.round(8 + day / 12 + 3 * Math.cos(day / 7)),
  monitorResults: day % 90 === 45 ? 0 : 40,
}))

/** A list as a new account finds it, while it loads, when that fails, and with long texts. */
function states(name: string, path: string, route: `GET /${string}`): Scenes {
  // `states('keywords', …)` yields `keywords-list`, `keywords-empty` and so on. The empty state
  // comes from viewing as `shop`, not from a changed reply, so it depends on what that account has
  // in the demo data.
  return {
    [`${name}-list`]: { path, whole: true },
    [`${name}-empty`]: { path, as: 'shop' },
    [`${name}-loading`]: { path, arrange: loading(route) },
    [`${name}-failed`]: { path, arrange: failing(route) },
    [`${name}-long`]: { path, arrange: longTexts },
  }
}

/**
 * Later keys replace earlier ones of the same name, so a name given to `states` must not yield a
 * key used below. In `dashboard-year`, the remainder test hits days 45, 135, 225 and 315, which
 * makes four gaps in the curve.
 */
export const scenes: Scenes = {
  ...states('dashboard', '/', 'GET /api/dashboard/*'),
  ...states('keywords', WORDS, 'GET /api/brand-keywords'),
  ...states('questions', `${WORDS}/questions`, 'GET /api/brand-keywords/questions'),
  ...states('prefixes', `${WORDS}/prefixes`, 'GET /api/brand-keywords/prefixes'),
  ...states('knowledge', '/brand-knowledge', 'GET /api/settings/knowledge'),
  'dashboard-year': {
    path: '/',
    whole: true,
    arrange: answering('GET /api/dashboard/trends', YEAR),
  },
  'client-dashboard': { path: '/', as: 'client', whole: true },
  'client-failed': { path: '/', as: 'client', arrange: failing('GET /api/desktop/dashboard') },
  'profile-form': { path: '/brand-profile', whole: true },
  'profile-failed': { path: '/brand-profile', arrange: failing('GET /api/settings/brand') },
  clear: { path: WORDS, act: (page) => press(page, '清空词库') },
  combine: {
    path: `${WORDS}/questions?keywordId=filter`,
    whole: true,
    // The suffix region limits the search, because other word groups may offer a button with the
    // same text.
    async act(page) {
      await press(page, '添加提问词')
      await press(page, '修饰词+关键词')
      await page.getByRole('region', { name: '后缀词' }).getByText('全选').click()
    },
  },
  generated: {
    path: `${WORDS}/filter/generate`,
    whole: true,
    // Waits for the list of generated questions; without that the picture could show the page
    // still at work.
    async act(page) {
      await page.getByText('选购类').click()
      await press(page, '开始生成')
      await page.getByText('选择要保存的提问词').waitFor()
    },
  },
  'knowledge-detail': { path: '/brand-knowledge', act: (page) => press(page, '查看知识：') },
  'knowledge-add': {
    path: '/brand-knowledge/add',
    whole: true,
    // Each press relies on what the one before has put on the page, so the order matters.
    async act(page) {
      await press(page, '读取品牌资料')
      await press(page, '填入知识草稿')
      await press(page, '请选择相册分类')
    },
  },
}
