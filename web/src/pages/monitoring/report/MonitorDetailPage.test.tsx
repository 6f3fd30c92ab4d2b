import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import type { DemoService } from '../../../../../service/app.ts'
import { open, openPage } from '../../../features/testing/open-page.tsx'
import { button } from '../../../features/testing/page-steps.tsx'
import { MonitorDetailPage } from './MonitorDetailPage.tsx'
import { PublicMonitorReportPage } from './PublicMonitorReportPage.tsx'

const REPORT = '/monitor/monitor-1'
const PAGES = {
  '/monitor/:taskId': <MonitorDetailPage />,
  '/share/monitor/:token': <PublicMonitorReportPage />,
}

const rowsOf = ({ store }: DemoService) => [...store.monitorResults.values()]
const taskOf = ({ store }: DemoService) => store.monitorTasks.get('monitor-1')!

/** The demo's task with one run left, of five answers. */
async function openOneRun(prepare?: (service: DemoService) => void) {
  const arrange = (service: DemoService) => {
    for (const [index, row] of rowsOf(service).entries()) {
      if (index < 5) row.observedAt = `2026-03-01T00:00:0${9 - index}Z`
      else service.store.monitorResults.delete(row.id)
    }
    prepare?.(service)
  }
  const service = await openPage(PAGES, { address: REPORT, arrange })
  return { ...service, rows: rowsOf(service), task: taskOf(service) }
}

test.each([
  ['is refused', { kind: 'refused', status: 500 }],
  ['loses its answer', { kind: 'reply-lost' }],
] as const)('when a deletion %s half-way, the next press deletes the rest', async (_how, fault) => {
  const { faults, rows, task } = await openOneRun()
  faults.add(`DELETE /api/monitor/:id/results/${rows[2]?.id}`, fault)
  await button('删除本次执行结果').click()
  await button('确定').click()
  await expect
    .element(page.getByText(`${fault.kind === 'refused' ? 3 : 2} 个引擎`).last())
    .toBeInTheDocument()
  await button('确定').click()
  await expect.element(page.getByText('暂无监控数据，请执行监控')).toBeVisible()
  expect(task.hiddenResultIds).toEqual(rows.map(({ id }) => id))
})

test('a run is deleted as a whole, also when its report is left at once', async () => {
  const { faults, rows, task } = await openOneRun()
  await button('删除本次执行结果').click()
  const until = button('确定')
    .click()
    .then(() => open(<></>))
  faults.add('DELETE /api/*', { kind: 'held', until })
  await expect.poll(() => task.hiddenResultIds).toHaveLength(rows.length)
})

test('what an engine wrote stays text, and a citation without an id cannot be deleted', async () => {
  const { task } = await openOneRun((service) => {
    taskOf(service).brandName = 'a.b'
    Object.assign(rowsOf(service)[0]!, {
      answerSnippet: '<img src=x> axb A.B',
      citations: [
        { title: '<i>危险</i>', url: 'data:text/html,x' },
        { title: '指南', url: 'https://a.example/' },
      ],
      citationIds: ['c1'],
    })
    const post = [...service.store.publishTasks.values()].find(({ publishedUrl }) => publishedUrl)!
    Object.assign(post, { articleId: 'article-1', publishedUrl: 'https://a.example/' })
  })
  await page.getByRole('button', { name: '5 个引擎' }).click()
  const answer = page.getByText('<img src=x>')
  await expect.poll(() => answer.query()?.querySelector('mark')?.textContent).toBe('A.B')

  await button('2 个来源').click()
  const dialog = page.getByRole('dialog')
  const links = () =>
    dialog
      .getByRole('link')
      .elements()
      .map((link) => link.textContent)
  await expect.poll(links).toEqual(['指南'])
  await dialog.getByRole('listitem').getByText('引用源明细').first().click()
  await dialog.getByRole('listitem').getByText('引用源明细').last().click()
  const own = dialog.getByRole('link', { name: '查看文章' })
  await expect.element(own).toHaveAttribute('href', '/generation/article-1')
  await dialog.getByLabelText('删除引用源').click()
  await expect.poll(() => task.hiddenCitationIds).toEqual(['c1'])
})

test('a share link is shown once, opens without a login, and ends when it is revoked', async () => {
  const { requests } = await openOneRun()
  await button('分享报告').click()
  await button('生成分享链接').click()
  await expect.element(button('复制链接')).toBeVisible()
  const link = new URL(document.querySelector<HTMLInputElement>('dialog input')!.value).pathname
  await button('关闭弹窗').click()

  await open(PAGES, link)
  await expect.element(page.getByText('竞品提及品牌')).toBeVisible()
  await expect.poll(() => document.title).toBe('示例净水 · 分享报告')
  const visits = requests.filter(({ url }) => url.includes('/public/'))
  expect(visits.map(({ headers }) => headers.get('authorization'))).toEqual([null])

  await open(PAGES, REPORT)
  await button('分享报告').click()
  await expect.element(page.getByText('分享链接已生成')).toBeVisible()
  expect(document.querySelector('dialog input')).toBeNull()
  await button('撤销链接').click()
  await button('取消').click()
  await open(PAGES, link)
  await expect.element(page.getByRole('alert')).toHaveTextContent('分享链接不存在或已被撤销')
})
