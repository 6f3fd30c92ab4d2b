import '../styles/index.css'
import { BrowserRouter } from 'react-router'
import { expect, test, vi } from 'vitest'
import { cleanup, render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { DEMO_IDS } from '../../../service/seed/accounts.ts'
import { DEMO_KEYS } from '../../../service/seed/publishing-sources.ts'
import { ConsoleApi } from '../api/index.ts'
import { signedIn } from '../features/testing/open-page.tsx'
import { CLIENT_GUIDE_SECTIONS } from '../pages/settings/guide/client-guide.ts'
import { describeGuideControl, splitControl } from '../pages/settings/guide/describe-control.ts'
import { WEB_GUIDE_SECTIONS } from '../pages/settings/guide/web-guide.ts'
import { AppRoutes } from './AppRoutes.tsx'
import { createDemoBridge } from './demo-bridge/demo-bridge.ts'

/** Where each step of a section takes place: an address, then what is clicked, one after another. */
const WALKS: Record<string, string[]> = {
  dashboard: ['/', '/', '/'],
  keywords: [
    '/brand-keywords > 添加关键词',
    '/brand-keywords > 生成提问词',
    '/brand-keywords/home-purifier',
  ],
  knowledge: ['/brand-knowledge > 添加知识', '/brand-knowledge/add', '/brand-knowledge'],
  album: ['/enterprise-album', '/enterprise-album', '/enterprise-album > 选择图片 > 处理图片描述'],
  command: ['/command', '/command > 新建指令', '/command > 新建指令 > 返回指令列表 > 编辑'],
  generation: ['/generation', '/generation', '/ > 展开内容创作 > 文章列表 > 未同步 > 查看文章'],
  monitor: ['/monitor', '/monitor > 13个提问词', '/monitor > 详情'],
  competitors: ['/ > 展开VYR 监控', '/competitors', '/competitors'],
  'citation-sources': [
    '/ > 展开VYR 监控 > AI 引用源',
    '/citation-sources',
    '/citation-sources > 选择来源 > 批量删除',
  ],
  website: ['/website > 产品管理 > Banner轮播', '/website', '/website > 网站推广'],
  settings: ['/', '/settings', '/credits'],
  'client-dashboard': ['/', '/', '/'],
  'client-auth': [
    '/platform-accounts > 添加账号',
    '/platform-accounts > 添加账号 > 知乎',
    '/platform-accounts',
  ],
  'client-publish': ['/ > 展开托管发布 > 文章发布', '/publishing', '/publishing'],
  'client-scheduled': [
    '/ > 展开托管发布 > 已排期',
    '/ > 展开托管发布 > 排期日历',
    '/publishing/scheduled',
  ],
  'client-records': ['/ > 展开托管发布 > 发布记录', '/publishing/records', '/publishing/records'],
  'client-api': [
    '/article-api-settings',
    '/article-api-settings > 修改 Key',
    '/article-api-settings > 托管发布',
  ],
  'client-monitor': ['/monitor > 修改 Key', '/monitor', '/monitor'],
  'client-logs': ['/operation-logs', '/operation-logs', '/operation-logs > 上传错误日志'],
}

/** A step may be the first to need a page's modules, which are then compiled for it. */
const LOADING = { timeout: 90_000 }

const CLICKABLE = 'button, a, summary'
const FIELDS = 'input, textarea, select'

/** What a control of these kinds must be; any other may be any text. */
const ELEMENTS: [kinds: RegExp, selector: string][] = [
  [/菜单/u, 'aside :is(a, button)'],
  [/按钮|入口|标签|平台卡片/u, CLICKABLE],
  [/输入框|搜索|下拉|控件|开关/u, FIELDS],
  [/勾选|筛选|模式/u, `${CLICKABLE}, ${FIELDS}`],
]

function namesOf(element: Element): string[] {
  const labels =
    'labels' in element && element.labels instanceof NodeList ? [...element.labels] : []
  return [
    element.matches(FIELDS) ? '' : element.textContent,
    element.ariaLabel,
    element.getAttribute('placeholder'),
    ...labels.map(({ textContent }) => textContent),
  ].map((name) => name?.trim() ?? '')
}

function findShown(selector: string, name: string): HTMLElement | undefined {
  const pattern = new RegExp(name.replace(' N ', ' \\d+ '), 'u')
  const shown = [...document.querySelectorAll<HTMLElement>(selector)].filter((element) =>
    element.checkVisibility(),
  )
  return (
    shown.find((element) => namesOf(element).includes(name)) ??
    shown.find((element) => namesOf(element).some((text) => pattern.test(text)))
  )
}

function isShown(label: string): boolean {
  const { kind, name } = splitControl(label)
  const selector = ELEMENTS.find(([kinds]) => kinds.test(kind))?.[1] ?? 'body *'
  return name.split('/').every((part) => findShown(selector, part))
}

/**
 * Gives a wait for the moment at which every answer has come and is drawn. A page that is still
 * reading may refuse a click, or lack a control that the next click hides again.
 */
function watchRequests(send: typeof fetch) {
  let open = 0
  vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
    open += 1
    try {
      const reply = await send(...request)
      await reply.clone().arrayBuffer()
      return reply
    } finally {
      open -= 1
    }
  })
  return async () => {
    for (let quietFrames = 0; quietFrames < 3; quietFrames = open > 0 ? 0 : quietFrames + 1) {
      await new Promise(requestAnimationFrame)
      // On a busy machine frames pass while what has come still waits to be drawn.
      await new Promise((resolve) => requestIdleCallback(resolve, { timeout: 5000 }))
    }
  }
}

async function visit(path: string) {
  await cleanup()
  // An editor that the step before left open would come back.
  sessionStorage.clear()
  history.replaceState(null, '', path)
  await render(
    <BrowserRouter useTransitions={false}>
      <AppRoutes />
    </BrowserRouter>,
  )
}

test.each([...WEB_GUIDE_SECTIONS, ...CLIENT_GUIDE_SECTIONS])(
  'every control that the section $id names stands on its page',
  { timeout: 4 * LOADING.timeout },
  async ({ id, steps }) => {
    const service = await signedIn(id.startsWith('client') ? 'client' : 'user')
    const atRest = watchRequests(service.fetch)
    if (id.startsWith('client')) vi.stubGlobal('vyrDesktop', createDemoBridge())
    if (id === 'client-api' || id === 'client-monitor') {
      // Only a client without a linked web account is asked for keys.
      service.store.accounts.get(DEMO_IDS.client)!.webAccountId = undefined
      await ConsoleApi.saveArticleSettings(DEMO_KEYS.article)
      await ConsoleApi.saveMonitorSettings('vyrmk_demo00-of-the-water-brand')
    }

    for (const [index, { title, controls }] of steps.entries()) {
      if (controls.length === 0) continue
      const [path = '', ...clicks] = WALKS[id]![index]!.split(' > ')
      let missing = controls
      const look = () => (missing = missing.filter((label) => !isShown(label)))
      await visit(path)
      for (const name of clicks) {
        const find = () => findShown(`:is(${CLICKABLE}, input):not(:disabled)`, name)
        const findAtRest = async () => find() && atRest().then(find)
        await expect.poll(findAtRest, { ...LOADING, message: `${title}: ${name}` }).toBeDefined()
        look()
        find()!.click()
        await atRest()
      }
      await expect.poll(look, { ...LOADING, message: title }).toEqual([])
    }
  },
)

test('the guide follows the signed-in role, with the checklist on top', async () => {
  const service = await signedIn('user')
  await visit('/guide')
  const anchors = () =>
    [...document.querySelectorAll<HTMLAnchorElement>('nav[aria-label="功能目录"] a')].filter(
      ({ hash }) => document.querySelector(hash),
    )
  await expect.element(page.getByRole('heading', { name: '商家上手清单' })).toBeVisible()
  expect(anchors()).toHaveLength(11)
  await service.signIn('client')
  await expect.element(page.getByRole('heading', { name: '客户端使用教程' })).toBeVisible()
  expect(anchors()).toHaveLength(8)
})

test.each([
  ['按钮：同步', '从云端读取最新的文章和任务。'],
  ['按钮：导出', '点击后执行「导出」。'],
  ['左侧主菜单', '核对并使用「左侧主菜单」，完成这一步。'],
  ['结果：回传发布状态', '核对并使用「回传发布状态」，完成这一步。'],
])('%s is explained', (label, sentence) => {
  expect(describeGuideControl(label)).toBe(sentence)
})
