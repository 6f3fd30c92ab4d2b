import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { getSessionToken, getSessionUser, setSession } from '../session/session-store.ts'
import { OfficialMediaApi } from './official-media.ts'
import { ApiError } from './request.ts'
import { callSample, METHODS } from './testing/samples.ts'
import { startStandIn } from './testing/stand-in.ts'

const { signal } = new AbortController()
const page = { page: 1, pageSize: 20 }

const MEDIA_SAMPLES: {
  [Name in keyof typeof OfficialMediaApi]: Parameters<(typeof OfficialMediaApi)[Name]>[]
} = {
  catalog: [['news', {}, signal]],
  articles: [['', signal]],
  quote: [[{}, signal]],
  submit: [[{}, 'request-1', signal]],
  orders: [
    [{}, signal, false],
    [{}, signal, true],
  ],
  detail: [['order-1', signal]],
  action: [['item-1', {}, 'request-2', signal]],
  supplierCommand: [['item-1', {}, 'request-3', signal]],
  resources: [[{}, signal]],
  importCatalog: [[{}, signal]],
  syncCatalog: [[{}, signal]],
  enableDeliverable: [[{ category: 'news' }, signal]],
  saveResource: [
    [null, {}, signal],
    ['medium-1', {}, signal],
  ],
  saveMarkup: [['medium-1', {}, signal]],
  previewPrices: [[{}, signal]],
  applyPrices: [[{}, signal]],
  settings: [[signal]],
  saveSettings: [[{}, signal]],
  providerBalance: [[signal]],
  history: [[page, signal]],
}

/** Without a session every address is refused alike, so that refusal would prove nothing. */
const NO_ROUTE = ['接口不存在', '登录已失效，请重新登录']

const address = location.href
// From any other page, a refused token would load the sign-in page.
beforeAll(() => history.replaceState(null, '', '/login'))
afterAll(() => history.replaceState(null, '', address))
afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

test('the stand-in of the service has a route for every request of the console', async () => {
  const service = startStandIn()
  await service.signIn('user')
  const session = [getSessionToken()!, getSessionUser()!] as const
  const unanswered: string[] = []
  const send = async (name: string, request: () => Promise<unknown>) => {
    // The refusal of a wrong password ends the session in the console.
    setSession(...session)
    const failure = await request().catch((error: unknown) => error)
    if (failure instanceof ApiError && NO_ROUTE.includes(failure.message)) unanswered.push(name)
  }

  for (const method of METHODS) await send(method, () => callSample(method))
  for (const [name, samples] of Object.entries(MEDIA_SAMPLES)) {
    const method = OfficialMediaApi[name as keyof typeof MEDIA_SAMPLES]
    for (const sample of samples) await send(name, () => Reflect.apply(method, undefined, sample))
  }
  expect(unanswered).toEqual([])
})
