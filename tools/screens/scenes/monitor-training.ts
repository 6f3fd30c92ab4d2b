import { failing, type Scenes } from '../scene.ts'

const training = { path: '/monitor/training', as: 'agent', bridge: true } as const

export const scenes: Scenes = {
  history: { ...training, whole: true },
  running: {
    ...training,
    whole: true,
    act: async (page) => {
      await page.getByRole('button', { name: '开始多轮引导训练' }).click()
      await page.getByRole('button', { name: '知道了' }).click()
    },
  },
  composer: {
    ...training,
    bridge: false,
    act: async (page) => {
      await page.getByRole('button', { name: '编辑' }).first().click()
      await page.getByRole('button', { name: '一键带入' }).click()
      await page.getByRole('button', { name: '知道了' }).click()
    },
  },
  failed: { ...training, arrange: failing('GET /api/monitor-training/tasks') },
}
