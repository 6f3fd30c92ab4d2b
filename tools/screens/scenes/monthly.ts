import { failing, loading, type Scenes } from '../scene.ts'

const path = '/monitor/monthly'
const REPORT = 'GET /api/monitor/monthly-report'

export const scenes: Scenes = {
  report: { path, as: 'user', whole: true },
  pairs: {
    path,
    as: 'agent',
    whole: true,
    act: (page) => page.getByText('逐问题、逐引擎核对回答').click(),
  },
  empty: { path, as: 'shop' },
  loading: { path, arrange: loading(REPORT) },
  failed: { path, arrange: failing(REPORT) },
}
