import { expect, test, vi } from 'vitest'
import { ControlCommandRunner, type Acknowledgement } from './control-command-runner.ts'

test.each([
  ['in time', 9_000, ['received', 'completed']],
  ['after its time', 11_000, ['received']],
])('a command that ends %s is answered so', async (_when, endsAt, answers) => {
  let now = 0
  let finish = (): void => {}
  const heard: Acknowledgement[] = []
  const runner = new ControlCommandRunner({
    perform: () => new Promise<boolean>((resolve) => (finish = () => resolve(true))),
    acknowledge: (acknowledgement) => void heard.push(acknowledgement),
    signal: new AbortController().signal,
    serviceTime: () => now,
  })
  const take = (id: string) =>
    runner.take({ type: 'command', id, kind: 'x', expiresAt: new Date(10_000 + now).toISOString() })
  take('first')
  now = endsAt
  finish()
  await vi.waitFor(() => {
    // It is taken once the first one is over.
    take('next')
    expect(heard).toContainEqual({ type: 'ack', id: 'next', status: 'received' })
  })
  const ofFirst = heard.filter(({ id }) => id === 'first')
  expect(ofFirst.map(({ status }) => status)).toEqual(answers)
})
