import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { acknowledge } from '../../../features/testing/page-steps.tsx'
import { button, openPage } from '../testing.tsx'
import { TopicCreationPage } from './TopicCreationPage.tsx'

const ORDER = '/api/command/quick-generate'
const start = button('按选题批量生文')
const topic = (index: number) => page.getByLabelText('选择选题').nth(index)

async function chooseTopics(count: number) {
  const service = await openPage(<TopicCreationPage />)
  await button('家用净水器').click()
  for (let index = 0; index < count; index += 1) await topic(index).click()
  return service
}

test('a batch that stopped goes on without paying for any topic twice', async () => {
  const service = await chooseTopics(2)
  await start.click()
  await expect.poll(service.charged).toHaveLength(1)
  service.faults.add(`POST ${ORDER}`, { kind: 'reply-lost' })
  service.finishWork()
  await acknowledge('已保留已成功篇目')
  await expect.element(topic(0)).not.toBeChecked()
  await expect.element(topic(1)).toBeChecked()

  service.finishWork()
  await start.click()
  await acknowledge('成功 1 / 1 条')
  expect(service.charged()).toHaveLength(2)
})

test('a batch goes on when the page is left, but never at another price', async () => {
  const service = await chooseTopics(2)
  await start.click()
  await expect.poll(service.charged).toHaveLength(1)
  service.setPrices({ generation: 25 })
  await service.reload()
  service.finishWork()
  await expect.poll(() => service.keysSentTo(ORDER)).toHaveLength(2)
  await button('家用净水器').click()
  await topic(0).click()
  await expect.element(start).toHaveTextContent('消耗25算力')
  expect(service.charged()).toHaveLength(1)
})

test('a batch without any article is no success', async () => {
  const service = await chooseTopics(1)
  service.store.modelFailure = { error: '模型繁忙', code: 'MODEL_BUSY' }
  await start.click()
  await expect.poll(service.charged).toHaveLength(1)
  service.finishWork()
  await expect.element(page.getByRole('alert')).toHaveTextContent('成功 0 / 1 条')
})
