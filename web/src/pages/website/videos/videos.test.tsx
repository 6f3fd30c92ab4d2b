import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { acknowledge, button, field } from '../../../features/testing/page-steps.tsx'
import { brandSignedIn, open } from '../testing.tsx'

test('the edited videos are saved whole, and outlast a failed save and a reply without a list', async () => {
  const service = await brandSignedIn()
  await open('/website?tab=videos')
  await page.getByLabelText('搜索企业视频库').fill('用水提醒.MP4')
  await button('添加到官网').click()
  await expect.element(button('已添加')).toBeDisabled()
  await button('移除视频 2').click()
  await button('上移视频 4').click()
  await field('视频标题 3').fill('给客户的问候')
  await button('清除封面').click()

  service.faults.add('PUT /api/website/videos', { kind: 'garbled', text: '{"ok":true}' })
  service.faults.add('PUT /api/website/videos', { kind: 'request-lost' })
  for (const outcome of ['可能已经生效', '已保存', '已保存']) {
    await button('保存视频展示配置').click()
    await acknowledge(outcome)
  }
  expect(service.website.videos).toMatchObject([
    { videoId: 'video-1', posterImageId: null },
    { videoId: 'video-3' },
    { videoId: 'video-12', title: '给客户的问候' },
    { videoId: 'video-4' },
  ])
})
