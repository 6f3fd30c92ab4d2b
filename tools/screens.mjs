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
    const work = async () => {
      for (let job = jobs.shift(); job; job = jobs.shift()) await takePicture(browser, origin, job)
    }
    const count = jobs.length
    await Promise.all(Array.from({ length: PAGES_AT_ONCE }, work))
    console.log(`${count} pictures in ${FOLDER}, ${Math.round((Date.now() - started) / 1000)} s`)
  } finally {
    await browser.close()
    await server.close()
  }
})

/**
 * @typedef {{ token: string, user: { role: string } }} Login
 * @typedef {{ path: string, login?: Login, theme: string, size: { width: number, height: number } }} Job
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
    .flatMap((path) => {
      const login = logins.find(({ user }) => canOpenPage(path, user))
      return THEMES.flatMap((theme) => SIZES.map((size) => ({ path, login, theme, size })))
    })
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

/** @param {import('playwright-core').Browser} browser
 * @param {string} origin
 * @param {Job} job */
async function takePicture(browser, origin, { path, login, theme, size }) {
  const context = await browser.newContext({ viewport: size, reducedMotion: 'reduce' })
  await context.addInitScript(
    ([token, user, stored]) => {
      if (token) localStorage.setItem('vyr_token', token)
      if (user) localStorage.setItem('vyr_user', user)
      localStorage.setItem('vyr_theme', stored ?? '')
    },
    [login?.token ?? '', login ? JSON.stringify(login.user) : '', theme],
  )
  const page = await context.newPage()
  // Clients work in the desktop application, whose bridge the console brings along for this.
  const query = login?.user.role === 'client' ? '?desktop=demo' : ''
  await page.goto(origin + path + query, { waitUntil: 'networkidle' })
  const name = path === '/' ? 'home' : path.slice(1).replaceAll('/', '-')
  await page.screenshot({ path: `${FOLDER}${name}-${size.width}-${theme}.png` })
  await context.close()
}
