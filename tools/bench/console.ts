import { chromium, type Page } from 'playwright-core'
import { preview } from 'vite'
import type { DemoService } from '../../service/app.ts'
import { serviceMiddleware } from '../../service/vite-plugin.ts'
import { findTestBrowser } from '../browsers.mjs'
import { signIn } from '../screens/sign-in.ts'

interface PageUse {
  service: DemoService
  path: string
  /** Part of the address whose reply holds the rows. */
  request: string
  /** Selects a row. */
  row: string
  /** Types and clicks as a user would. */
  use: (page: Page) => Promise<void>
}

/** How fast a page of the console shows its rows, and answers to its user. */
export function pageCosts({ service, path, request, row, use: work }: PageUse) {
  return withConsole(service, async (page) => ({
    firstRowsMs: await firstRowsMs(page, { path, reply: request, row }),
    slowestMs: await slowestAnswerMs(page, () => work(page)),
  }))
}

/** Opens the built console in a browser, signed in as the demo's web user, for the time of `work`. */
export async function withConsole<T>(
  service: DemoService,
  work: (page: Page) => Promise<T>,
): Promise<T> {
  const server = await preview({
    configFile: false,
    build: { outDir: 'web/dist' },
    preview: { port: 0 },
    plugins: [
      {
        name: 'service',
        configurePreviewServer: ({ middlewares }) =>
          void middlewares.use(serviceMiddleware(service)),
      },
    ],
  })
  const browser = await chromium.launch({ executablePath: findTestBrowser() })
  try {
    const page = await browser.newPage({
      baseURL: server.resolvedUrls?.local[0],
      viewport: { width: 1440, height: 960 },
    })
    const { token, user } = await signIn(service, 'user')
    const stored = JSON.stringify({ vyr_token: token, vyr_user: JSON.stringify(user) })
    await page.addInitScript(`Object.assign(localStorage, ${stored})`)
    return await work(page)
  } finally {
    await browser.close()
    await server.close()
  }
}

/** Opens a page: the time from the end of the reply whose address holds `reply` until `row` is drawn. */
async function firstRowsMs(
  page: Page,
  { path, reply, row }: { path: string; reply: string; row: string },
): Promise<number> {
  await page.goto(path, { waitUntil: 'commit' })
  return page.evaluate(`new Promise((resolve) => {
    const look = () => {
      if (!document.querySelector(${JSON.stringify(row)})) return requestAnimationFrame(look)
      const answer = performance.getEntriesByType('resource').find(({ name }) => name.includes(${JSON.stringify(reply)}))
      setTimeout(() => resolve(performance.now() - answer.responseEnd))
    }
    look()
  })`)
}

/** The longest wait from a key or a click until the next picture, as the browser measures it. */
export async function slowestAnswerMs(page: Page, work: () => Promise<void>): Promise<number> {
  await page.evaluate(`{
    window.slowestAnswer = 0
    new PerformanceObserver((events) => {
      for (const { interactionId, duration } of events.getEntries()) {
        if (interactionId) slowestAnswer = Math.max(slowestAnswer, duration)
      }
    }).observe({ type: 'event', durationThreshold: 16 })
  }`)
  await work()
  // The browser reports an event once its picture has been shown.
  return page.evaluate('new Promise((resolve) => setTimeout(() => resolve(slowestAnswer), 500))')
}
