import { mkdirSync, readFileSync, rmSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { createServer } from 'vite'
import { findTestBrowser } from './browsers.mjs'
import { ensurePackages, main, root } from './setup.mjs'

const FOLDER = `${root}.cache/screens/`
const SIZES = [
  { width: 1440, height: 960 },
  { width: 900, height: 600 },
]
const THEMES = ['dark', 'light']
/** Who looks at a page: the first of these who may open it. */
const ACCOUNTS = ['user', 'client', 'agent', 'partner', 'platform']
const PAGES_AT_ONCE = 8

/** What stands for a parameter in a path: an item of the demo data. */
const EXAMPLES = readExamples()

// A picture of every page in both themes and sizes: npm run screens [-- part of a path …]
await main(async () => {
  await ensurePackages()
  const server = await createServer({ configFile: `${root}vite.config.ts`, server: { port: 0 } })
  const browser = await chromium.launch({ executablePath: findTestBrowser() })
  try {
    await server.listen()
    const origin = new URL(server.resolvedUrls?.local[0] ?? '').origin
    rmSync(FOLDER, { recursive: true, force: true })
    mkdirSync(FOLDER, { recursive: true })
    const jobs = await planPictures(server, origin)
    const started = Date.now()
    const count = jobs.length * THEMES.length * SIZES.length
    await Promise.all(Array.from({ length: PAGES_AT_ONCE }, () => work(browser, origin, jobs)))
    console.log(`${count} pictures in ${FOLDER}, ${Math.round((Date.now() - started) / 1000)} s`)
  } finally {
    await browser.close()
    await server.close()
  }
})

/**
 * @typedef {{ token: string, user: { role: string } }} Login
 * @typedef {{ path: string, login?: Login }} Job
 */

/** @param {import('vite').ViteDevServer} server
 * @param {string} origin
 * @returns {Promise<Job[]>} */
async function planPictures(server, origin) {
  const { canOpenPage } = await server.ssrLoadModule('/src/app/access.ts')
  const logins = await Promise.all(ACCOUNTS.map((account) => signIn(origin, account)))
  const wanted = process.argv.slice(2)
  return readPaths()
    .filter((path) => wanted.length === 0 || wanted.some((part) => path.includes(part)))
    .map((path) => ({ path, login: logins.find(({ user }) => canOpenPage(path, user)) }))
}

/** The paths of the route table, with examples in place of their parameters. */
function readPaths() {
  const routes = readFileSync(`${root}web/src/app/AppRoutes.tsx`, 'utf8')
  const paths = [...routes.matchAll(/path="(\/[^"]*)"/gu)].map(([, path = '']) => path)
  return ['/gallery.html', ...paths].map((path) => EXAMPLES[path] ?? path)
}

/** @returns {Record<string, string>} */
function readExamples() {
  return JSON.parse(readFileSync(new URL('./screens-examples.json', import.meta.url), 'utf8'))
}

/** @param {string} origin
 * @param {string} username
 * @returns {Promise<Login>} */
async function signIn(origin, username) {
  const path = username === 'client' ? '/api/client-auth/login' : '/api/auth/login'
  const reply = await fetch(origin + path, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ username, password: 'vyr-demo', desktopDeviceId: 'screens' }),
  })
  if (!reply.ok) throw new Error(`${username} can't sign in: ${await reply.text()}`)
  return /** @type {Login} */ (await reply.json())
}

/**
 * Takes jobs until none is left. A page that is used again finds most of the console in its cache.
 * @param {import('playwright-core').Browser} browser
 * @param {string} origin
 * @param {Job[]} jobs
 */
async function work(browser, origin, jobs) {
  /** @type {Map<Login | undefined, import('playwright-core').Page>} */
  const pages = new Map()
  for (let job = jobs.shift(); job; job = jobs.shift()) {
    const { path, login } = job
    const page = pages.get(login) ?? (await openPage(browser, origin, login))
    pages.set(login, page)
    // Clients work in the desktop application, whose bridge the console brings along for this.
    const query = login?.user.role === 'client' ? '?desktop=demo' : ''
    const name = path === '/' ? 'home' : path.slice(1).replaceAll('/', '-')
    for (const theme of THEMES) {
      await page.evaluate((chosen) => localStorage.setItem('vyr_theme', chosen), theme)
      for (const size of SIZES) {
        await page.setViewportSize(size)
        await page.goto(origin + path + query, { waitUntil: 'networkidle' })
        await page.getByText('页面加载中').waitFor({ state: 'detached' })
        await page.screenshot({ path: `${FOLDER}${name}-${size.width}-${theme}.png` })
      }
    }
  }
}

/** @param {import('playwright-core').Browser} browser
 * @param {string} origin
 * @param {Login} [login] */
async function openPage(browser, origin, login) {
  const context = await browser.newContext({ reducedMotion: 'reduce' })
  await context.addInitScript(
    ([token, user]) => {
      // A page may have signed out.
      if (token) localStorage.setItem('vyr_token', token)
      if (user) localStorage.setItem('vyr_user', user)
    },
    [login?.token ?? '', login ? JSON.stringify(login.user) : ''],
  )
  const page = await context.newPage()
  await page.goto(origin)
  return page
}
