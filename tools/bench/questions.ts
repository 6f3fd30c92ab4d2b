import type { Page } from 'playwright-core'
import { createDemoService } from '../../service/app.ts'
import { slowestAnswerMs, withConsole } from './console.ts'

const QUESTIONS = 10_000

/** The slowest answer to a key or a click on the built console's list of questions, in ms. */
export function slowestQuestionInput(): Promise<number> {
  const service = createDemoService()
  const { questions } = service.store
  const models = [...questions.values()]
  for (let number = questions.size; number < QUESTIONS; number++) {
    const model = models[number % models.length]!
    const id = `many-${number}`
    questions.set(id, { ...model, id, question: `${model.question} ${number}` })
  }
  return withConsole(service, async (page) => {
    await page.goto('/brand-keywords/questions')
    await page.getByText(`${QUESTIONS}/${QUESTIONS}`).waitFor()
    return slowestAnswerMs(page, () => workOnList(page))
  })
}

async function workOnList(page: Page): Promise<void> {
  for (const label of ['按文章数倒序排序', '按文章数正序排序', '全选当前页提问词']) {
    await page.getByLabel(label).click({ delay: 50 })
  }
  await page.getByLabel('搜索提问词').pressSequentially('123', { delay: 150 })
  await page.getByLabel('清空搜索').click({ delay: 50 })
  await page.getByRole('button', { name: '添加提问词' }).click({ delay: 50 })
  await page.getByPlaceholder('每行填写一个提问词').pressSequentially('water', { delay: 150 })
}
