import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { button, openPage, serviceFor } from '../shared/testing/monitoring-bench.tsx'
import { MonitorDetailPage } from './MonitorDetailPage.tsx'
import { PublicMonitorReportPage } from './PublicMonitorReportPage.tsx'

const openReport = () => openPage(<MonitorDetailPage />, '/monitor/:taskId', '/monitor/monitor-1')
const openLink = (address: string) =>
  openPage(<PublicMonitorReportPage />, '/share/monitor/:token', address)

/** The demo's task with one run left, of five answers. */
async function serviceWithOneRun() {
  const service = await serviceFor('user')
  const { monitorResults, monitorTasks } = service.store
  const rows = [...monitorResults.values()].slice(0, 5)
  monitorResults.clear()
  for (const [index, row] of rows.entries()) {
    monitorResults.set(
      row.id,
      Object.assign(row, { observedAt: `2026-03-01T00:00:0${9 - index}Z` }),
    )
  }
  return { ...service, rows, task: monitorTasks.get('monitor-1')! }
}

test.each([
  ['is refused', { kind: 'refused', status: 500 }],
  ['loses its answer', { kind: 'reply-lost' }],
] as const)('when a deletion %s half-way, the next press deletes the rest', async (_how, fault) => {
  const { faults, rows, task } = await serviceWithOneRun()
  faults.add(`DELETE /api/monitor/:id/results/${rows[2]?.id}`, fault)
  await openReport()
  await button('删除本次执行结果').click()
  await button('确定').click()
  await expect
    .element(page.getByText(`${fault.kind === 'refused' ? 3 : 2} 个引擎`).last())
    .toBeInTheDocument()
  await button('确定').click()
  await expect.element(page.getByText('暂无监控数据，请执行监控')).toBeVisible()
  expect(task.hiddenResultIds).toEqual(rows.map(({ id }) => id))
})

test('what an engine wrote stays text, and a citation without an id cannot be deleted', async () => {
  const { rows, task } = await serviceWithOneRun()
  task.brandName = 'a.b'
  Object.assign(rows[0]!, {
    answerSnippet: '<img src=x> axb A.B',
    citations: [
      { title: '<i>危险</i>', url: 'data:text/html,x' },
      { title: '指南', url: 'https://a.example/' },
    ],
    citationIds: ['c1'],
  })
  await openReport()
  await page.getByRole('button', { name: '5 个引擎' }).click()
  expect(page.getByText('<img src=x>').element().querySelector('mark')?.textContent).toBe('A.B')

  await button('2 个来源').first().click()
  const dialog = page.getByRole('dialog')
  expect(
    dialog
      .getByRole('link')
      .elements()
      .map((link) => link.textContent),
  ).toEqual(['指南'])
  await dialog.getByRole('listitem').getByText('引用源明细').first().click()
  await dialog.getByLabelText('删除引用源').click()
  await expect.poll(() => task.hiddenCitationIds).toEqual(['c1'])
})

test('a share link is shown once, opens without a login, and ends when it is revoked', async () => {
  const { sent } = await serviceWithOneRun()
  await openReport()
  await button('分享报告').click()
  await button('生成分享链接').click()
  await expect.element(button('复制链接')).toBeVisible()
  const link = new URL(document.querySelector<HTMLInputElement>('dialog input')!.value).pathname
  await button('关闭弹窗').click()

  const visit = await openLink(link)
  await expect.element(page.getByText('竞品提及品牌')).toBeVisible()
  expect(sent('/public/.*').map(({ headers }) => headers.get('authorization'))).toEqual([null])
  await visit.unmount()

  await button('分享报告').click()
  await expect.element(page.getByText('分享链接已生成')).toBeVisible()
  expect(document.querySelector('dialog input')).toBeNull()
  await button('撤销链接').click()
  await button('取消').click()
  await openLink(link)
  await expect.element(page.getByRole('alert')).toHaveTextContent('分享链接不存在或已被撤销')
})
