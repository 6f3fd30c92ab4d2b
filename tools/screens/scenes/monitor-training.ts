import { failing, press, type Scenes } from '../scene.ts'

const training = { path: '/monitor/training', as: 'agent', bridge: true } as const

export const scenes: Scenes = {
  history: { ...training, whole: true },
  running: {
    ...training,
    whole: true,
    act: async (page) => {
      await press(page, '开始多轮引导训练')
      await press(page, '知道了')
    },
  },
  composer: {
    ...training,
    bridge: false,
    act: async (page) => {
      await press(page, '编辑')
      await press(page, '一键带入')
      await press(page, '知道了')
    },
  },
  failed: { ...training, arrange: failing('GET /api/monitor-training/tasks') },
}
