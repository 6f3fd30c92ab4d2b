import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { stubService } from '../../api/testing/stub-service.ts'
import { clearSession, setSession } from '../../session/session-store.ts'
import { applyCreditCosts, handlePriceChangedCode, useCreditCosts } from './credit-costs.ts'
import { CreditPriceNotice } from './CreditPriceNotice.tsx'

const COSTS = 'GET /credits/costs'

afterEach(() => {
  vi.unstubAllGlobals()
  clearSession()
})

const signIn = (id: string) => setSession(`token-of-${id}`, { id, username: id, role: 'user' })

function Prices() {
  const { generation, keyword, monitor } = useCreditCosts()
  return (
    <>
      <CreditPriceNotice />
      <output>{[generation, keyword, monitor].join(' ')}</output>
    </>
  )
}
const prices = page.getByRole('status').last()

test('a page shows the prices of the account, and asks for them once', async () => {
  signIn('u1')
  const reply = {
    costs: { generation: 12, keyword: 0, monitor: '9' },
    consumerNotice: '由代理商定价',
  }
  const requests = stubService({ [COSTS]: reply })
  await render(<Prices />)
  await expect.element(prices).toHaveTextContent('12 5 3')
  await expect.element(page.getByText('由代理商定价')).toBeVisible()
  expect(requests).toEqual([COSTS])
})

test('a price that changed meanwhile is read again', async () => {
  signIn('u2')
  const replies: Record<string, unknown> = { [COSTS]: { generation: 12 } }
  const requests = stubService(replies)
  await render(<Prices />)
  await expect.element(prices).toHaveTextContent('12 5 3')

  replies[COSTS] = { generation: 15 }
  expect(handlePriceChangedCode('MODEL_NOT_CONFIGURED')).toBe(false)
  expect(requests).toHaveLength(1)
  expect(handlePriceChangedCode('GENERATION_PRICE_CHANGED')).toBe(true)
  await expect.element(prices).toHaveTextContent('15 5 3')
})

test('the prices of one account are never shown to another', async () => {
  signIn('u3')
  let answer = (_reply: unknown) => {}
  const replies: Record<string, unknown> = {
    [COSTS]: new Promise((resolve) => (answer = resolve)),
  }
  stubService(replies)
  await render(<Prices />)
  replies[COSTS] = { generation: 20 }
  signIn('u4')
  await expect.element(prices).toHaveTextContent('20 5 3')
  const late = Response.json({ generation: 12 })
  answer(late)
  await expect.poll(() => late.bodyUsed).toBe(true)
  await expect.element(prices).toHaveTextContent('20 5 3')
})

test('saved prices are not undone by a read that was under way', async () => {
  signIn('u5')
  let answer = (_reply: unknown) => {}
  stubService({ [COSTS]: new Promise((resolve) => (answer = resolve)) })
  await render(<Prices />)
  applyCreditCosts({ costs: { generation: 30 } })
  await expect.element(prices).toHaveTextContent('30 5 3')

  const late = Response.json({ generation: 12 })
  answer(late)
  await expect.poll(() => late.bodyUsed).toBe(true)
  await expect.element(prices).toHaveTextContent('30 5 3')
})
