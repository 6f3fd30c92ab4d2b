import type { Scenes } from '../scene.ts'

const path = '/operation-logs'

export const scenes: Scenes = {
  unfolded: { path, act: (page) => page.getByText('查看完整说明').first().click() },
  'all-selected': { path, act: (page) => page.keyboard.press('ControlOrMeta+A') },
  client: { path, as: 'client' },
  'client-in-browser': { path, as: 'client', bridge: false },
}
