/*
 * Covers the citation sources in their loading, failed, empty and overlong states, and the
 * competitors page beside them. The states come from replies set for one statistics route, so the
 * demo store needn't be changed for them.
 */
import { answering, failing, loading, press, type Scenes } from '../scene.ts'

const path = '/citation-sources'
const STATS = 'GET /api/monitor/citation-source-stats'
/**
 * Stretches each text: the title repeats nine characters 20 times, 180 in all, inside literal
 * markup, and the address has no spaces to break at.
 */
const LONG = {
  id: 'long',
  title: `<b>${'一个很长的来源标题'.repeat(20)}</b>`,
  url: `https://news.example/${'path'.repeat(100)}`,
  records: [
    { id: '1', engine: 'doubao', question: '怎么选？'.repeat(40), attribution: { articleId: 'a' } },
  ],
}

export const scenes: Scenes = {
  citations: { path, act: (page) => page.getByLabel('选择来源').first().check() },
  loading: { path, arrange: loading(STATS) },
  failed: { path, arrange: failing(STATS) },
  empty: { path, arrange: answering(STATS, {}) },
  long: {
    path,
    whole: true,
    arrange: answering(STATS, {
      groups: [{ direction: 'unknown', name: '未分类', items: [LONG] }],
    }),
    act: (page) => page.getByText('查看引用记录').click(),
  },
  competitors: {
    path: '/competitors',
    // The first press opens the blacklist; `nth(2)` then takes the third record link.
    act: async (page) => {
      await press(page, /^黑名单/u)
      await page.getByText('查看来源记录').nth(2).click()
    },
  },
  'no-competitors': { path: '/competitors', as: 'shop' },
}
