import { setTimeout as pause } from 'node:timers/promises'
import type { Browser, Page, Request } from 'playwright-core'
import type { PlannedScene } from './plan.ts'
import { CAMERA_HEADER, type SceneServices } from './scene-services.ts'
import { signIn } from './sign-in.ts'

const QUIET_MS = 400
const MAX_WAIT_MS = 60_000

export interface Shot {
  scene: PlannedScene
  theme: string
  size: { width: number; height: number }
  file: string
}

export interface CameraOptions {
  browser: Browser
  services: SceneServices
  origin: string
}

/** A browser tab that takes one picture after the other, and finds the console in its cache. */
export class Camera {
  private readonly options: CameraOptions
  private readonly id: string
  private readonly page: Page
  private readonly loadingFiles = new Set<Request>()
  private lastTrafficAt = 0
  private problems: string[] = []

  static async open(options: CameraOptions): Promise<Camera> {
    const id = crypto.randomUUID()
    const context = await options.browser.newContext({
      locale: 'zh-CN',
      timezoneId: 'Asia/Shanghai',
      extraHTTPHeaders: { [CAMERA_HEADER]: id },
    })
    context.setDefaultTimeout(MAX_WAIT_MS)
    return new Camera(options, id, await context.newPage())
  }

  private constructor(options: CameraOptions, id: string, page: Page) {
    this.options = options
    this.id = id
    this.page = page
    const ended = (request: Request) => {
      this.loadingFiles.delete(request)
      this.lastTrafficAt = Date.now()
    }
    page.on('request', (request) => {
      // A scene may keep the service from answering for ever.
      if (request.resourceType() !== 'fetch') this.loadingFiles.add(request)
      this.lastTrafficAt = Date.now()
    })
    page.on('requestfinished', ended)
    page.on('requestfailed', ended)
    page.on('pageerror', ({ message }) => this.problems.push(message))
    page.on('console', (message) => {
      // The browser's own lines about refused requests have no arguments.
      if (message.type() === 'error' && message.args().length > 0) {
        this.problems.push(message.text().replace(/%\w\s*/gu, ''))
      }
    })
  }

  /** Takes the picture, also of a scene that went wrong, and tells what did. */
  async take(shot: Shot): Promise<string[]> {
    const { page } = this
    try {
      await this.stage(shot)
    } catch (error) {
      this.problems.push(String(error))
    }
    await page
      .screenshot({ path: shot.file, fullPage: shot.scene.whole, animations: 'disabled' })
      // One picture that can't be taken must not cost all that come after it.
      .catch((error: unknown) => this.problems.push(String(error)))
    if (await page.evaluate(() => document.documentElement.scrollWidth > innerWidth)) {
      this.problems.push('the page scrolls sideways')
    }
    return this.problems.splice(0)
  }

  private async stage({ scene, theme, size }: Shot): Promise<void> {
    const { page } = this
    const { origin, services } = this.options
    // Any file of the origin will do to leave the last page and reach the storage.
    await page.goto(`${origin}/licenses/noto-sans-sc.txt`)
    this.loadingFiles.clear()
    this.problems = []

    const service = services.renew(this.id)
    const login = scene.as === 'nobody' ? undefined : await signIn(service, scene.as)
    await scene.arrange?.(service)
    const stored = login ? { vyr_token: login.token, vyr_user: JSON.stringify(login.user) } : {}
    await page.evaluate(
      (entries) => {
        sessionStorage.clear()
        localStorage.clear()
        Object.assign(localStorage, entries)
      },
      { ...stored, vyr_theme: theme },
    )

    const address = new URL(scene.path, origin)
    if (scene.bridge ?? scene.as === 'client') address.searchParams.set('desktop', 'demo')
    await page.setViewportSize(size)
    await page.mouse.move(0, 0)
    await page.goto(address.href)
    await page.locator('#root > *').first().waitFor({ state: 'attached' })
    await page.getByText('页面加载中').waitFor({ state: 'detached' })
    await this.settle()
    if (!scene.act) return
    await scene.act(page, service)
    // What sticks to the top of the window would otherwise lie across the middle of the picture.
    if (scene.whole) await page.evaluate(() => scrollTo(0, 0))
    await this.settle()
  }

  /** Waits until the page has stopped asking for things. */
  private async settle(): Promise<void> {
    const deadline = Date.now() + MAX_WAIT_MS
    this.lastTrafficAt = Date.now()
    while (this.loadingFiles.size > 0 || Date.now() - this.lastTrafficAt < QUIET_MS) {
      if (Date.now() > deadline) throw new Error('the page never stops loading')
      await pause(50)
      // A page that is still busy drawing answers late, and may then ask for more.
      await this.page.evaluate(() => new Promise(requestAnimationFrame))
    }
  }
}
