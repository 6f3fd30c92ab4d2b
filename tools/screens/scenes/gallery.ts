import { press, type Scenes } from '../scene.ts'

const path = '/gallery.html'

export const scenes: Scenes = {
  // Signed in, for the images that only their owner may read.
  all: { path, as: 'user', whole: true },
  success: { path, act: (page) => press(page, '操作完成') },
  failure: { path, act: (page) => press(page, '操作未完成') },
  trend: { path, act: (page) => page.locator('.recharts-wrapper').first().hover() },
  bars: { path, act: (page) => page.locator('.recharts-wrapper').last().hover() },
}
