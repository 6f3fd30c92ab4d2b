import { chromium, type Page } from 'playwright-core'
import { preview } from 'vite'
import { createDemoService } from '../../service/app.ts'
import { serviceMiddleware } from '../../service/vite-plugin.ts'
import { signIn } from '../screens/sign-in.ts'

const QUESTIONS = 10_000

/** The browser reports every key and click that took 16 ms or more to reach the screen. */
const WATCH_INPUTS = `window.slowestInput = 0
new PerformanceObserver((entries) => {
  for (const { interactionId, duration } of entries.getEntries()) {
    if (interactionId) window.slowestInput = Math.max(window.slowestInput, duration)
  }
}).observe({ type: 'event', durationThreshold: 16 })`

/** The slowest answer to a key or a click on the built console's list of questions, in ms. */
export async function slowestQuestionInput(root: string, browserPath?: string): Promise<number> {
  const service = createDemoService()
  const { questions } = service.store
  const models = [...questions.values()]
  for (let number = questions.size; number < QUESTIONS; number++) {
    const model = models[number % models.length]!
    const id = `many-${number}`
    questions.set(id, { ...model, id, question: `${model.question} ${number}` })
  }
  const { token, user } = await signIn(service, 'user')

  const server = await preview({
    configFile: false,
    build: { outDir: `${root}web/dist` },
    preview: { port: 0 },
    plugins: [
      {
        name: 'service',
        configurePreviewServer: ({ middlewares }) =>
          void middlewares.use(serviceMiddleware(service)),
      },
    ],
  })
  const browser = await chromium.launch({ executablePath: browserPath })
  try {
    const page = await browser.newPage({ baseURL: server.resolvedUrls?.local[0] })
    const stored = JSON.stringify({ vyr_token: token, vyr_user: JSON.stringify(user) })
    await page.addInitScript(`Object.assign(localStorage, ${stored})`)
    await page.goto('/brand-keywords/questions')
    await page.getByText(`${QUESTIONS}/${QUESTIONS}`).waitFor()
    await page.evaluate(WATCH_INPUTS)
    await workOnList(page)
    // The last input is reported after its frame.
    await page.waitForTimeout(300)
    return Number(await page.evaluate('window.slowestInput'))
  } finally {
    await browser.close()
    await server.close()
  }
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
