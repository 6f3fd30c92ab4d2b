import { Navigate, Route, Routes } from 'react-router'
import { expect } from 'vitest'
import { page } from 'vitest/browser'
import { playLostWrites } from '../../features/testing/lost-answers.tsx'
import { acknowledge, button } from '../../features/testing/page-steps.tsx'
import { PublishingPage } from './PublishingPage.tsx'

type Service = Parameters<Parameters<typeof playLostWrites>[0][string]['stored']>[0]

const recordsPage = () => (
  <Routes>
    <Route path="/publishing/:cat" element={<PublishingPage />} />
    <Route path="*" element={<Navigate to="/publishing/records" />} />
  </Routes>
)

/** Leaves the service with one task, in this state. */
const onlyTask =
  (state: object) =>
  ({ store: { publishTasks } }: Service) => {
    const [task] = [...publishTasks.values()].filter(({ status }) => status === 'failed')
    publishTasks.clear()
    publishTasks.set(
      task!.id,
      Object.assign(task!, { updatedAt: new Date(0).toISOString() }, state),
    )
  }
const taskOf = ({ store }: Service) => [...store.publishTasks.values()][0]!

const dialog = page.getByRole('dialog')
/** Presses again where the dialog is still open: its write hasn't worked. */
const pressAgain = async (name: string) => {
  await expect.poll(() => dialog.query()?.textContent ?? '').toMatch(/^$|可能已经生效|未确认/u)
  if (dialog.query()) await button(name, dialog).click()
  await expect.element(dialog).not.toBeInTheDocument()
}
const confirmation = page.getByLabelText('我已核对原账号')
const restart = async () => {
  await button('从头重新加入队列', dialog).click()
}

playLostWrites({
  'stopping a task': {
    write: 'POST /api/desktop/publish-queue/:id/cancel',
    as: 'client',
    page: recordsPage,
    given: onlyTask({ status: 'running', finishedAt: '', error: '' }),
    async act() {
      await button('停止执行').click()
      await button('确认停止').click()
    },
    next: () => pressAgain('确认停止'),
    stored: (service) => taskOf(service).cancelRequested,
    becomes: true,
    whenLeft: true,
  },
  'releasing an article': {
    write: 'POST /api/desktop/publish-queue/:id/manage',
    as: 'client',
    page: recordsPage,
    given: onlyTask({}),
    async act() {
      await page.getByText('其他操作').click()
      await button('取消并释放文章').click()
      await page.getByLabelText('我已在平台核对').click()
      await button('确认取消并释放').click()
    },
    next: () => pressAgain('重试原操作'),
    stored: (service) => taskOf(service).status,
    becomes: 'cancelled',
  },
  'queueing a task anew': {
    write: 'POST /api/desktop/publish-queue/:id/retry',
    as: 'client',
    page: recordsPage,
    given: onlyTask({}),
    async act() {
      await button('继续处理').click()
      await button('没有可继续的草稿，需要重新填写').click()
      await confirmation.click()
      await restart()
    },
    next: () => pressAgain('从头重新加入队列'),
    stored: (service) => taskOf(service).status,
    becomes: 'queued',
  },
  'saving a result by hand': {
    write: 'POST /api/desktop/publish-queue/:id/manual-result',
    as: 'client',
    page: recordsPage,
    given: onlyTask({}),
    async act() {
      await page.getByText('其他操作').click()
      await button('确认发布结果').click()
      await page.getByLabelText('我已在上述平台账号核实').click()
      await button('保存确认结果').click()
    },
    next: () => pressAgain('保存确认结果'),
    stored: (service) => taskOf(service).status,
    becomes: 'published',
  },
  'running a scheduled task now': {
    write: 'POST /api/publishing/scheduled/:id/run',
    as: 'client',
    page: recordsPage,
    given: onlyTask({
      status: 'queued',
      mode: 'scheduled',
      attempt: 0,
      finishedAt: '',
      error: '',
      scheduledAt: new Date(Date.now() + 864e5).toISOString(),
    }),
    act: () => button('立即执行').click(),
    async next() {
      await acknowledge('可能已经生效')
      await expect.element(button('立即执行')).toBeEnabled()
      await button('立即执行').click()
    },
    stored: (service) => Date.parse(taskOf(service).scheduledAt) <= Date.now(),
    becomes: true,
  },
})
