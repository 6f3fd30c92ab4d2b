import { failing, type Scenes } from '../scene.ts'

const path = '/monitor/monitor-1#optimization'

export const scenes: Scenes = {
  all: { path, as: 'user', whole: true, act: (page) => page.getByText('建立新的对比批次').click() },
  evidence: {
    path,
    as: 'user',
    act: (page) => page.getByText('查看建议依据与原回答').first().click(),
  },
  failed: { path, as: 'user', whole: true, arrange: failing('GET /api/monitor/:id/plans') },
}
