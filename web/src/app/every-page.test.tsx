import '../styles/index.css'
import { BrowserRouter } from 'react-router'
import { expect, onTestFinished, test, vi } from 'vitest'
import { cleanup, render } from 'vitest-browser-react'
import type { Store } from '../../../service/store.ts'
import { signedIn } from '../features/testing/page-steps.tsx'
import { getSessionUser } from '../session/session-store.ts'
import { AppRoutes } from './AppRoutes.tsx'
// oxlint-disable-next-line import/default -- the build gives the file's text
import routeTable from './AppRoutes.tsx?raw'
import { createDemoBridge } from './demo-bridge/demo-bridge.ts'
import { canOpenPage } from './routing/access.ts'

const ROLES = ['user', 'client', 'agent', 'partner', 'platform'] as const
const ROUTES = [...routeTable.matchAll(/path="(\/[^"]*)"/gu)].map(([, path = '']) => path)

const first = (rows: Map<string, unknown>) => [...rows.keys()].slice(0, 1)

/** What stands for a route's parameter, by the part of the path before it. */
const PARAMETERS: Record<string, (store: Store) => string[]> = {
  'brand-keywords': () => ['home-purifier'],
  monitor: () => ['monitor-1'],
  generation: ({ articles }) => first(articles),
  'content-preview': ({ articles }) => first(articles),
  works: () => ['work-1'],
  evaluation: ({ brandEvaluations }) => first(brandEvaluations),
  'official-media': () => ['news', 'wemedia', 'overseas'],
  publishing: () => ['scheduled', 'calendar', 'plans', 'records'],
}

function addressesOf(route: string, store: Store): string[] {
  const [parameter, before = ''] = /(?<=\/([\w-]+)\/):\w+/u.exec(route) ?? []
  if (!parameter) return [route]
  return (PARAMETERS[before]?.(store) ?? ['none']).map((value) => route.replace(parameter, value))
}

/** Notes what goes wrong on the open page. */
function watchPages() {
  const troubles = new Set<string>()
  const note = (trouble: unknown) => troubles.add(`${location.pathname}: ${String(trouble)}`)
  const errors = vi.spyOn(console, 'error').mockImplementation((...said) => note(said.join(' ')))
  onTestFinished(() => errors.mockRestore())

  const askService = fetch
  let asked = 0
  let open = 0
  vi.stubGlobal('fetch', async (address: string, options?: RequestInit) => {
    asked += 1
    open += 1
    const reply = await askService(address, options).finally(() => (open -= 1))
    const isUnknown = reply.status === 404 && (await reply.clone().text()).includes('接口不存在')
    if (isUnknown || reply.status >= 500) note(`${address} answered ${reply.status}`)
    return reply
  })

  /** Until the page's code has come, and it has stopped asking. */
  async function settled(): Promise<void> {
    let askedBefore = -1
    await expect
      .poll(() => {
        const isQuiet = open === 0 && asked === askedBefore
        askedBefore = asked
        return isQuiet && !document.body.textContent.includes('页面加载中')
      })
      .toBe(true)
  }
  return { troubles, settled }
}

test.each(ROLES)(
  'every page that %s may open does so without an error, and the service knows all it asks',
  { timeout: 600_000 },
  async (role) => {
    const { store } = await signedIn(role)
    if (role === 'client') vi.stubGlobal('vyrDesktop', createDemoBridge())
    const { troubles, settled } = watchPages()
    const addresses = ROUTES.flatMap((route) => addressesOf(route, store))
    const permitted = addresses.filter((address) => canOpenPage(address, getSessionUser()!))
    expect(permitted).toContain('/profile')

    for (const address of permitted) {
      await cleanup()
      history.replaceState(null, '', address)
      await render(
        <BrowserRouter useTransitions={false}>
          <AppRoutes />
        </BrowserRouter>,
      )
      await settled()
    }
    expect([...troubles]).toEqual([])
  },
)
