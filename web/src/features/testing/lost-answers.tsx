import type { ReactElement } from 'react'
import { expect, onTestFinished, test } from 'vitest'
import { open, signedIn } from './open-page.tsx'

type Service = Awaited<ReturnType<typeof signedIn>>

/** One write of a page, as a user makes it on a line that loses it or its answer. */
export interface LostWrite {
  /** As the service's faults name it: "DELETE /api/brand-keywords/:id". */
  write: `${string} /${string}`
  as: Parameters<typeof signedIn>[0]
  page: () => ReactElement
  /** What the service must hold before. */
  given?: (service: Service) => unknown
  /** Up to the press that sends the write. */
  act: (service: Service) => Promise<unknown>
  /** What the user does next: presses again, closes and begins anew, or types on and saves. */
  next: (service: Service) => Promise<unknown>
  /** What the write is about, as the service holds it in the end. */
  stored: (service: Service) => unknown
  becomes: unknown
  /** For an order of several requests: what it becomes if the page is left before the first answer. */
  whenLeft?: unknown
}

/**
 * Plays each write with its answer lost, and with the request itself lost. Whichever it was, no page may
 * say that it failed, and the user's next step must lead to the same: done once, nothing typed lost.
 */
export function playLostWrites(writes: Readonly<Record<string, LostWrite>>): void {
  const plays = Object.entries(writes).flatMap(([name, write]) =>
    (['reply-lost', 'request-lost'] as const).map((kind) => [name, kind, write] as const),
  )
  test.each(plays)('%s, %s: done once', async (_name, kind, write) => {
    const service = await signedIn(write.as)
    await write.given?.(service)
    await open(write.page())
    const failures = watchFailures()
    service.faults.add(write.write, { kind })
    const sent = service.requests.length
    await write.act(service)
    const method = write.write.split(' ')[0]
    const isSent = () => service.requests.slice(sent).some((request) => request.method === method)
    await expect.poll(isSent).toBe(true)
    await write.next(service)
    await expect.poll(() => write.stored(service)).toEqual(write.becomes)
    expect([...failures]).toEqual([])
  })

  const orders = Object.entries(writes).filter(([, write]) => 'whenLeft' in write)
  test.each(orders)('%s, its page left at once: done as a whole', async (_name, write) => {
    const service = await signedIn(write.as)
    await write.given?.(service)
    await open(write.page())
    // Whatever is asked from the first click on has its answer only once the page has gone.
    const hold = () => service.faults.add('* /api/*', { kind: 'held', until: left }, Infinity)
    addEventListener('click', hold, { capture: true, once: true })
    const left = write.act(service).then(() => open(<></>))
    await left
    await expect.poll(() => write.stored(service)).toEqual(write.whenLeft)
  })
}

/** Every failure that the page tells from now on, also one that doesn't stay. */
function watchFailures(): ReadonlySet<string> {
  const failures = new Set<string>()
  const look = () => {
    for (const { textContent } of document.querySelectorAll('[role="alert"]')) {
      if (textContent.includes('失败')) failures.add(textContent)
    }
  }
  const watch = new MutationObserver(look)
  watch.observe(document.body, { subtree: true, childList: true, characterData: true })
  onTestFinished(() => watch.disconnect())
  return failures
}
