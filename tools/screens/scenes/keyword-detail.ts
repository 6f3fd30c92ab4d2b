import { answering, failing, loading, press, type Scenes } from '../scene.ts'

const path = '/brand-keywords/home-purifier'
const QUESTIONS = 'GET /api/brand-keywords/questions'

export const scenes: Scenes = {
  list: { path },
  loading: { path, arrange: loading(QUESTIONS) },
  failed: { path, arrange: failing(QUESTIONS) },
  empty: { path, arrange: answering(QUESTIONS, []) },
  editing: { path, act: (page) => page.getByLabel('编辑提问词').first().click() },
  selected: { path, act: (page) => page.getByLabel('选择提问词').first().check() },
  added: {
    path,
    act: async (page) => {
      await press(page, '手动添加')
      await page.keyboard.type('净水器多久清洗一次\n')
      await page.getByRole('dialog').waitFor()
    },
  },
}
