import { chromium, type Page } from 'playwright-core'
import { preview, type PreviewServer } from 'vite'
import { createDemoService, type DemoService } from '../service/app.ts'
import { serviceMiddleware } from '../service/vite-plugin.ts'
import { signIn } from './screens/sign-in.ts'

const ARTICLES = 10_000
const TASKS = 20_000
/** Long enough for two polls, each of which finds a change. */
const USE_MS = 12_000

/** Notes when the first row stands, and the longest time for which the page couldn't answer. */
const WATCH = `
  window.slowest = 0
  const note = (list) => {
    for (const { duration } of list.getEntries()) window.slowest = Math.max(window.slowest, duration)
  }
  new PerformanceObserver(note).observe({ type: 'event', durationThreshold: 16 })
  new PerformanceObserver(note).observe({ type: 'longtask' })
  window.firstRows = new Promise((resolve) => {
    const look = () => {
      if (!document.querySelector('[data-publish-article], [data-publish-task]')) return requestAnimationFrame(look)
      const lists = performance.getEntriesByType('resource').filter(({ name }) => /summary=1|recordIndex=1/.test(name))
      resolve(performance.now() - Math.max(...lists.map(({ responseEnd }) => responseEnd)))
    }
    look()
  })`

type Figure = [what: string, ms: number, aimMs: number]

/** The built console's publishing pages, in a plain browser, with a very large library. */
export async function* workspaceFigures(
  root: string,
  executablePath?: string,
): AsyncGenerator<Figure> {
  const service = createDemoService()
  const login = await signIn(service, 'client')
  const changeTask = fill(service)
  const server = await serve(root, service)
  const browser = await chromium.launch({ executablePath })
  const changing = setInterval(changeTask, 1000)
  try {
    const page = await browser.newPage({ baseURL: server.resolvedUrls!.local[0] })
    const stored = { vyr_token: login.token, vyr_user: JSON.stringify(login.user) }
    await page.addInitScript(`Object.assign(localStorage, ${JSON.stringify(stored)});${WATCH}`)

    await page.goto('/publishing')
    yield ['first articles after the reply', await page.evaluate('firstRows'), 1000]
    yield [
      'slowest answer in the article list',
      await slowestAnswer(page, async () => {
        for (const name of ['生成时间', '最近发布/待处理', '未发表优先'])
          await page.getByRole('button', { name }).click()
        await page.getByPlaceholder('搜索文章标题').pressSequentially('123')
        await page.getByRole('button', { name: '清空搜索' }).click()
      }),
      100,
    ]

    await page.getByRole('button', { name: '发布到其他账号' }).first().click()
    await page.getByRole('dialog').waitFor()
    yield [
      'slowest answer in the creation dialog',
      await slowestAnswer(page, () => page.getByLabel('选择知乎文章全部账号').click()),
      100,
    ]

    await page.goto('/publishing/records')
    yield ['first records after the reply', await page.evaluate('firstRows'), 1000]
    yield [
      'slowest answer in the records',
      await slowestAnswer(page, async () => {
        for (const tab of await page.getByRole('tab').all()) await tab.click()
      }),
      100,
    ]
  } finally {
    clearInterval(changing)
    await browser.close()
    await server.close()
  }
}

async function slowestAnswer(page: Page, operate: () => Promise<void>): Promise<number> {
  await page.evaluate('window.slowest = 0')
  const end = Date.now() + USE_MS
  while (Date.now() < end) await operate()
  return page.evaluate('window.slowest')
}

/** Multiplies the demo data. Returns the function that moves one task on. */
function fill({ store }: DemoService): () => void {
  const tasks = [...store.publishTasks.values()]
  const article = store.articles.get(tasks[0]!.articleId)!
  store.articles.clear()
  store.publishTasks.clear()
  const timeOf = (index: number) =>
    new Date(Date.now() - ((index * 7919) % 500_000) * 60_000).toISOString()
  for (let index = 0; index < ARTICLES; index += 1) {
    const id = `article-${index}`
    store.articles.set(id, {
      ...article,
      id,
      title: `${article.title} ${index}`,
      createdAt: timeOf(index),
      updatedAt: timeOf(index),
    })
  }
  for (let index = 0; index < TASKS; index += 1) {
    const id = `task-${index}`
    const task = tasks[(index * 13) % tasks.length]!
    store.publishTasks.set(id, {
      ...task,
      id,
      articleId: `article-${index >> 1}`,
      updatedAt: timeOf(index),
      finishedAt: task.finishedAt && timeOf(index),
    })
  }
  return () => {
    store.publishTasks.get('task-0')!.updatedAt = new Date().toISOString()
  }
}

function serve(root: string, service: DemoService): Promise<PreviewServer> {
  return preview({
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
}
