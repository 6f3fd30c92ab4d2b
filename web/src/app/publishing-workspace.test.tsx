import { StrictMode } from 'react'
import { MemoryRouter, Route, Routes } from 'react-router'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { cleanup, render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { useStandIn as standIn } from '../api/testing/stand-in.ts'
import { PublishingQueueProvider } from '../features/publishing-queue/publishing-queue.tsx'
import { PublishingPage } from '../pages/publishing/PublishingPage.tsx'
import { createDemoBridge } from './demo-bridge/demo-bridge.ts'

/** The publishing pages between the stand-in of the service and the demo bridge. */

const CREATE = 'POST /api/desktop/publish-queue'

let service: ReturnType<typeof standIn>
let creations: { key: string | null; body: unknown }[]
let seeded: number

beforeEach(async () => {
  service = standIn()
  await service.signIn('client')
  seeded = service.store.publishTasks.size
  creations = []
  vi.stubGlobal('vyrDesktop', createDemoBridge())
  vi.stubGlobal('fetch', (address: string, init: RequestInit = {}) => {
    if (address.endsWith('/desktop/publish-queue')) {
      creations.push({ key: new Headers(init.headers).get('idempotency-key'), body: init.body })
    }
    return service.fetch(address, init)
  })
})

afterEach(async () => {
  await cleanup()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  localStorage.clear()
  sessionStorage.clear()
})

async function open(path: string) {
  await cleanup()
  await render(
    <StrictMode>
      <MemoryRouter initialEntries={[path]}>
        <PublishingQueueProvider>
          <Routes>
            <Route path="/publishing/:cat?" element={<PublishingPage />} />
          </Routes>
        </PublishingQueueProvider>
      </MemoryRouter>
    </StrictMode>,
  )
}

const button = (name: string) => page.getByRole('button', { name, exact: true })
const sees = (text: string | RegExp) => expect.element(page.getByText(text).first()).toBeVisible()
const added = () => [...service.store.publishTasks.values()].slice(seeded)
const taskOn = (platform: string, state: string) =>
  [...service.store.publishTasks.values()].find(
    ({ platformKey, status, archivedAt }) =>
      platformKey === platform && status === state && !archivedAt,
  )!

async function checkOneArticle() {
  await open('/publishing')
  await page
    .getByRole('checkbox', { name: /^选择 /u })
    .first()
    .click()
  await page.getByTestId('publish-top').click()
  await page.getByLabelText('选择知乎文章全部账号').click()
  await button('检查发布信息').dblClick()
  await expect.element(button('加入发布队列')).toBeEnabled()
  expect(creations).toEqual([])
}

test('an article is checked, created once, reviewed and published', async () => {
  await checkOneArticle()
  await button('加入发布队列').dblClick()
  await sees('已新增 1 条发布任务，跳过 0 个已有记录的目标。')
  expect(creations).toHaveLength(1)

  await open(`/publishing/records?article=${added()[0]!.articleId}`)
  await button('本机审核 / 恢复').click()
  await button('确认并继续发布').click()
  await button('完成').click()
  await expect.element(page.getByRole('link', { name: '打开文章链接' })).toBeVisible()
  expect(added()).toMatchObject([{ status: 'published', attempt: 1 }])
})

test('a creation whose answer is lost is resent unchanged after a reload, and makes its task once', async () => {
  await checkOneArticle()
  service.faults.add(CREATE, { kind: 'reply-lost' })
  await button('加入发布队列').click()
  await expect.element(button('重试原请求')).toBeEnabled()

  await open('/publishing')
  await expect.element(page.getByLabelText('选择知乎文章全部账号')).toBeDisabled()
  await button('重试原请求').click()
  await sees('已新增 1 条发布任务')
  expect(creations).toEqual([creations[0], creations[0]])
  expect(added()).toHaveLength(1)
  expect(sessionStorage).toHaveLength(0)
})

test.each([
  ['PUBLISH_SCHEDULE_EXPIRED', '检查发布信息', 0],
  ['PUBLISH_STATE_CONFLICT', '重试原请求', 1],
])('the refusal %s leads to %s, and never looks like a success', async (code, next, kept) => {
  await checkOneArticle()
  service.faults.add(CREATE, { kind: 'refused', status: 409, code, error: '已有相同任务' })
  await button('加入发布队列').click()
  await expect.element(button(next)).toBeEnabled()
  expect(sessionStorage).toHaveLength(kept)
  await button('取消').click()
  await expect.element(page.getByText('已有相同任务')).toBeVisible()
  await expect.element(page.getByRole('heading', { name: '操作未完成' })).toBeVisible()
})

test('an uncertain task is never called unsent, and is released only on the word of the user', async () => {
  const task = taskOn('douyin', 'uncertain')
  task.error = '配图未完成（DYC_IMAGE_SOMETHING_NEW）'
  await open(`/publishing/records?article=${task.articleId}`)
  const card = page.getByRole('article').filter({ hasText: '提交结果待核对' })
  await expect.element(card).not.toHaveTextContent('本次未提交')

  await card.getByText('其他操作').click()
  await card.getByRole('button', { name: '确认未发表并释放' }).click()
  await expect.element(button('确认取消并释放')).toBeDisabled()
  await page.getByLabelText('我已在平台核对').click()
  await button('确认取消并释放').click()
  await sees('已取消任务并释放文章')
  expect(task.status).toBe('cancelled')
})

test('recovery refuses a task that has moved on since it was shown', async () => {
  const task = taskOn('dayu', 'failed')
  await open(`/publishing/records?article=${task.articleId}`)
  await page
    .getByRole('article')
    .filter({ hasText: '网络中断' })
    .getByRole('button', { name: '继续处理' })
    .click()
  await sees('已打开原账号的草稿列表')
  await button('没有可继续的草稿，需要重新填写').click()
  await expect.element(button('重新填写并审核')).toBeDisabled()
  await page.getByLabelText('我已核对原账号').click()
  task.updatedAt = new Date().toISOString()
  await button('重新填写并审核').click()
  await sees('任务状态已变化，请关闭此提示')
  expect(task).toMatchObject({ status: 'failed', attempt: 1 })
})

test('the export holds every record, and no cell that runs as a formula', async () => {
  const titles = ['=1+1', '  -2', '\uFEFF@a', '+"b"']
  const tasks = [...service.store.publishTasks.values()]
  for (const [index, title] of titles.entries()) tasks[index]!.title = title
  const offered = vi.spyOn(URL, 'createObjectURL')
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue()
  await open('/publishing/records')
  await button('导出').click()
  await expect.poll(() => offered).toHaveBeenCalled()

  const lines = (await (offered.mock.calls[0]![0] as Blob).text()).split('\r\n')
  expect(lines).toHaveLength(seeded + 2)
  expect(lines.map((line) => line.split(',')[0])).toEqual(
    expect.arrayContaining([`"'=1+1"`, `"'  -2"`, `"'\uFEFF@a"`, `"'+""b"""`]),
  )
})

test('a refused group stays in its form, and a plan with failures goes on only once they are reviewed', async () => {
  await open('/publishing/plans')
  await button('新建分组').click()
  await page.getByRole('textbox', { name: '分组名称' }).fill('主品牌矩阵号')
  await page.getByLabelText('选择知乎文章全部账号').click()
  await button('保存分组').click()
  await expect.element(page.getByRole('dialog')).toHaveTextContent('分组名称已存在')
  await button('取消').click()

  await button('核对失败并恢复').click()
  await expect.element(button('确认核对并启用计划')).toBeDisabled()
  await page.getByLabelText('我已核对原失败任务').click()
  await button('确认核对并启用计划').click()
  await expect
    .element(page.getByRole('listitem').filter({ hasText: '安装问答' }))
    .toHaveTextContent('已启用')
})
