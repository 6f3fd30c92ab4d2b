import { ENGINE_KEYS } from '#bridge/platforms.ts'
import { createDemoService } from '../../service/app.ts'
import { queueMonitorJob } from '../../service/families/monitoring/monitor-records.ts'
import { addAnswer } from '../../service/seed/engine-answers.ts'
import { minutesAgo } from '../../service/seed/time.ts'
import { pageCosts } from './console.ts'

const ANSWERS = 5000
const QUESTIONS = 200
const RUN = 'li button[aria-expanded]'

/** How fast the report of a task with a long history opens, and answers to its user. */
export function taskReportCosts(): Promise<{ firstRowsMs: number; slowestMs: number }> {
  const service = createDemoService()
  const { store } = service
  const task = store.monitorTasks.get('monitor-1')!
  for (let run = 0; run < ANSWERS / ENGINE_KEYS.length; run += 1) {
    const job = queueMonitorJob(store, task, {
      questionId: `bench-${run % QUESTIONS}`,
      question: `第 ${run % QUESTIONS} 个净水器问题`,
      engines: [...ENGINE_KEYS],
      status: 'done',
      createdAt: minutesAgo(store, 10 + run * 10),
    })
    for (const [place, engine] of ENGINE_KEYS.entries())
      addAnswer(store, job, engine, run + place, task.brandName)
  }

  return pageCosts({
    service,
    path: '/monitor/monitor-1',
    request: '/api/monitor/monitor-1/report',
    row: RUN,
    use: async (page) => {
      const search = page.getByPlaceholder('搜索监控提问词或回答摘要')
      await search.pressSequentially('12', { delay: 150 })
      await page.getByLabel('清空搜索').click()
      for (const name of ['豆包', '全部'])
        await page.getByRole('button', { name, exact: true }).first().click()
      await page.locator(RUN).last().click()
      await page.getByLabel('监控结果分页', { exact: true }).getByLabel('下一页').click()
      await page.getByLabel('查看本次引用源').first().click()
    },
  })
}
