import { expect, test, vi } from 'vitest'
import { clickPage, type InputPage } from './page-input.ts'

const never = () => new Promise<never>(() => {})
const refuse = () => Promise.reject(new Error('Target closed'))

test.each([
  { page: 'answers', isClicked: true },
  { page: 'never answers', answer: never, isClicked: true },
  { page: 'goes while it is clicked', answer: refuse, isClicked: true },
  { page: 'has lost its connection', isAttached: false, isClicked: false },
  { page: 'is gone', isDestroyed: true, isClicked: false },
])(
  'a press that has left the host counts as made: $isClicked for a page that $page',
  async ({ isClicked, answer = async () => {}, isAttached = true, isDestroyed = false }) => {
    const sendCommand = vi.fn(answer)
    const page = {
      isDestroyed: () => isDestroyed,
      debugger: { isAttached: () => isAttached, sendCommand },
    } as unknown as InputPage
    expect(await clickPage(page, { x: 1, y: 2 })).toBe(isClicked)
    expect(sendCommand).toHaveBeenCalledTimes(isClicked ? 3 : 0)
  },
)
