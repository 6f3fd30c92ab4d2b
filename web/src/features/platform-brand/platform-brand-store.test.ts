import { beforeEach, expect, test } from 'vitest'
import { DEFAULT_PLATFORM_BRAND } from './platform-brand.ts'
import { PlatformBrandStore } from './platform-brand-store.ts'

const LOGO = `/uploads/${'a'.repeat(64)}.png`
const record = (name: string, changes = {}) => ({
  title: `${name} 平台`,
  name,
  brandMark: name,
  logoUrl: LOGO,
  source: 'agent',
  ...changes,
})

beforeEach(() => localStorage.clear())

/** A store whose requests are answered by hand, in any order. */
function storeWithRequests() {
  const answer: ((record: unknown) => void)[] = []
  const store = new PlatformBrandStore(() => new Promise((resolve) => answer.push(resolve)))
  return { store, answer }
}

test('of two refreshes only the one that started last counts, whichever answers first', async () => {
  const { store, answer } = storeWithRequests()
  const refreshes = [store.refresh(), store.refresh(true)]
  answer[1]?.(record('新品牌'))
  await refreshes[1]
  answer[0]?.(record('旧品牌'))
  await refreshes[0]
  expect(store.current().name).toBe('新品牌')
  expect(document.title).toBe('新品牌 平台')
})

test('a brand that was saved outlasts an older refresh that answers late', async () => {
  const { store, answer } = storeWithRequests()
  const refresh = store.refresh()
  store.apply(record('新品牌'))
  answer[0]?.(record('旧品牌'))
  expect(await refresh).toMatchObject({ name: '新品牌' })
})

test('views that appear together share one request', () => {
  const { store, answer } = storeWithRequests()
  void store.refresh()
  void store.refresh()
  expect(answer).toHaveLength(1)
})

test('without the service the last brand of this host stays', async () => {
  new PlatformBrandStore(() => Promise.resolve()).apply(record('示例'))
  const offline = new PlatformBrandStore(() => Promise.reject(new TypeError('offline')))
  expect(await offline.refresh()).toMatchObject({ name: '示例', logoUrl: LOGO })
})

test('the default brand leaves no cache behind', async () => {
  const { store, answer } = storeWithRequests()
  store.apply(record('示例'))
  const refresh = store.refresh()
  answer[0]?.(DEFAULT_PLATFORM_BRAND)
  await refresh
  expect(localStorage).toHaveLength(0)
})

test.each([
  [
    'an outside logo discards the whole record',
    { logoUrl: 'https://other.example/logo.png' },
    'VYR系统',
  ],
  ['an empty name keeps the default one', { name: '' }, 'VYR系统'],
  ['an empty logo keeps the default one', { logoUrl: '' }, '示例'],
])('%s', (_rule, changes, name) => {
  const store = new PlatformBrandStore(() => Promise.resolve())
  const brand = store.apply(record('示例', changes))
  expect(brand.name).toBe(name)
  expect([LOGO, '/platform-logo.jpg']).toContain(brand.logoUrl)
})
