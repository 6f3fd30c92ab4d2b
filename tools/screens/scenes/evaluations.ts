/*
 * Pictures brand evaluations as a list, as reports in several stages, and as the shared page.
 * Scenes for open evaluations seed them first, since their addresses name single records.
 */
import { seedOpenEvaluations } from '../../../service/seed/evaluations.ts'
import { answering, failing, loading, press, type Scenes } from '../scene.ts'

const path = '/monitor/evaluation'
const LIST = 'GET /api/brand-evaluations'

export const scenes: Scenes = {
  list: { path, arrange: seedOpenEvaluations },
  loading: { path, arrange: loading(LIST) },
  failed: { path, arrange: failing(LIST) },
  empty: { path, arrange: answering(LIST, { evaluations: [], freeRemaining: 1 }) },
  create: { path: `${path}?new=1` },
  report: {
    path: `${path}/evaluation-1`,
    whole: true,
    // Presses the first button that names the mention rate, on a report pictured at full length.
    act: (page) => press(page, '提及率'),
  },
  stalled: { path: `${path}/evaluation-3`, arrange: seedOpenEvaluations },
  running: { path: `${path}/evaluation-4`, arrange: seedOpenEvaluations },
  missing: { path: `${path}/none` },
  shared: {
    path: `${path}/evaluation-1`,
    whole: true,
    // Creates the link, reads it from its text box and opens it in the same page, so the picture
    // shows the shared report and not the dialog.
    act: async (page) => {
      await press(page, '分享报告')
      await press(page, '生成分享链接')
      await page.goto(await page.getByRole('textbox', { name: '分享链接' }).inputValue())
    },
  },
  revoked: { path: '/share/brand-evaluation/none', as: 'nobody' },
}
