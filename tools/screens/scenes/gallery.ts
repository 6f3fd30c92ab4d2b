import type { Page } from 'playwright-core'
import type { Scenes } from '../scene.ts'

const path = '/gallery.html'
const press = (name: string) => (page: Page) => page.getByRole('button', { name }).first().click()

export const scenes: Scenes = {
  // Signed in, for the images that only their owner may read.
  all: { path, as: 'user', whole: true },
  success: { path, act: press('操作完成') },
  failure: { path, act: press('操作未完成') },
  menu: { path, act: press('更多') },
  trend: { path, act: (page) => page.locator('.recharts-wrapper').first().hover() },
  bars: { path, act: (page) => page.locator('.recharts-wrapper').last().hover() },
}
