/*
 * Drives the native submitter and the target wait against a fake window in which no browser runs.
 * A mutable `page` object holds what the fakes answer, so a test changes a member or sets a hook,
 * calls `click` and compares the answer with `acts`, the ordered log of arming, mouse press and
 * revoking. Faked dates move only with a window command, while the submitter's short sleeps still
 * run on real timers.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { CLOSED_GUARD, FIELDS, HREF, NONCE } from '../testing.ts'
import { createXiaohongshuFinalNativeSubmitter } from './native-submitter.ts'
import { waitForXiaohongshuFinalTarget } from './target-wait.ts'
import { publishTree } from './testing.ts'

/**
 * The default order: no post has been seen, so only the arrangement of a test can stop the click.
 */
const ORDER = { nonce: NONCE, expected: { ...FIELDS, cards: [] }, hasPosted: () => false }
/**
 * The button's centre (100, 200) times the zoom of 1.25 gives 125,250. The revoke comes last even
 * after a success.
 */
const CLICKED = ['arm', 'click 125,250', 'revoke']

// The waits end by this clock, which only the fake page moves.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }))
// Restores the real clock, so that the moved date doesn't leak into the next test.
afterEach(() => void vi.useRealTimers())

/** At zoom 1.25 and scrolled by 300 pixels, with the button's centre at (100, 200) of the viewport. */
function fakeWindow() {
  const tree = publishTree()
  const stop = new AbortController()
  // The fakes below read these members at the time of each call, so a test may still change them
  // after the submitter is built, even in the midst of a click.
  const page = {
    tree,
    stop,
    acts: [] as string[],
    href: HREF,
    width: 1000,
    opacity: '1',
    isCovered: false,
    arms: true,
    intent: { consumed: true, nonce: NONCE } as object,
    witnessed: undefined as object | undefined,
    // Runs after the arming is logged and before its answer goes back, the gap in which a page can
    // change under an armed guard.
    onArm: (): unknown => undefined,
    onClick: (): unknown => undefined,
  }
  // A function, so that an opacity set later by a test is seen by the next probe.
  const style = () => ({
    display: 'block',
    visibility: 'visible',
    'pointer-events': 'auto',
    opacity: page.opacity,
  })
  // Layout is in two systems: the box is given in viewport pixels, the hit test takes page pixels.
  // The centre (100, 200) plus the scroll of 300 is (100, 500), the one point that hits the
  // button; any other hits the body.
  const protocol: Record<string, (point: { x: number; y: number }) => object> = {
    'Page.getFrameTree': () => ({
      frameTree: { frame: { id: 'F', loaderId: 'L', url: page.href } },
    }),
    'DOM.getDocument': () => ({ root: tree.root }),
    'CSS.getComputedStyleForNode': () => ({
      computedStyle: Object.entries(style()).map(([name, value]) => ({ name, value })),
    }),
    'DOM.getBoxModel': () => ({ model: { content: [80, 190, 120, 190, 120, 210, 80, 210] } }),
    'Page.getLayoutMetrics': () => ({ cssVisualViewport: { pageX: 0, pageY: 300 } }),
    'DOM.getNodeForLocation': ({ x, y }) =>
      x === 100 && y === 500 && !page.isCovered ? tree.button : tree.body,
  }
  const webContents = {
    isDestroyed: () => false,
    getZoomFactor: () => 1.25,
    debugger: {
      isAttached: () => true,
      // Only the press is logged, so the other mouse events of one click don't count as more
      // clicks. A method missing from the table answers undefined.
      async sendCommand(method: string, params: { type?: string; x: number; y: number }) {
        const { type, x, y } = params ?? {}
        if (type === 'mousePressed') {
          page.acts.push(`click ${x},${y}`)
          page.onClick()
        }
        return protocol[method]?.(params)
      },
    },
    // Two kinds of script arrive here: the revoke, known by its command name, and the witness. The
    // witness answers at once with what `witnessed` holds at that moment, so it must be set before
    // the click.
    executeJavaScriptInIsolatedWorld: async (_world: number, [{ code }]: [{ code: string }]) =>
      code.includes('"name":"final-form-guard-revoke"') ? page.acts.push('revoke') : page.witnessed,
  }
  const browser = {
    window: {
      webContents,
      isDestroyed: () => false,
      isMinimized: () => false,
      getContentSize: () => [page.width, 800],
    } as never,
    url: () => page.href,
    prepareNativeInput: async () => true,
    async command(name: string) {
      // Each command costs a second, so the submitter's wait of 3000 ms for the intent ends after
      // three questions instead of in real time.
      vi.setSystemTime(Date.now() + 1000)
      if (name === 'final-form-guard-intent') return page.intent
      // Whatever isn't the question for the intent is taken for the arming.
      page.acts.push('arm')
      page.onArm()
      return { ...CLOSED_GUARD, allowPublish: page.arms }
    },
  }
  // The controller itself serves as the options, since `signal` is the one member they require.
  return { page, submitter: createXiaohongshuFinalNativeSubmitter(browser, stop) }
}

type Page = ReturnType<typeof fakeWindow>['page']

// Both calls start before either has finished, so this shows that the attempt is marked as spent
// before the first wait.
test('the button of a scrolled, zoomed page is clicked once, however often that is asked', async () => {
  const { page, submitter } = fakeWindow()
  const answers = await Promise.all([submitter.click(ORDER), submitter.click(ORDER)])
  expect(answers).toMatchObject([{ clicked: true, consumed: true }, { reason: 'submit-consumed' }])
  expect(page.acts).toEqual(CLICKED)
})

// `hasPosted` turns true only once the arming is logged, so a check made any earlier would miss
// it. The permit is still revoked.
test('a page that posts by itself as late as the arming gets no click', async () => {
  const { page, submitter } = fakeWindow()
  const hasPosted = () => page.acts.includes('arm')
  expect(await submitter.click({ ...ORDER, hasPosted })).toMatchObject({
    clicked: false,
    reason: 'posted-before-click',
  })
  expect(page.acts).toEqual(['arm', 'revoke'])
})

// The click changes the address, so the guard is no longer asked, although `page.intent` would
// confirm it. A foreign nonce or a silent witness therefore ends as unconfirmed.
test.each([
  [{ consumed: true, nonce: NONCE }, { clicked: true }],
  [{ consumed: true, nonce: 'other' }, { reason: 'submit-intent-unconfirmed' }],
  [{ revoked: true }, { reason: 'submit-permit-revoked' }],
  [undefined, { reason: 'submit-intent-unconfirmed' }],
])('a page that leaves with the click is judged by its witness: %j', async (witnessed, answer) => {
  const { page, submitter } = fakeWindow()
  page.witnessed = witnessed
  page.onClick = () => (page.href += '/success')
  expect(await submitter.click(ORDER)).toMatchObject(answer)
  expect(page.acts).toEqual(CLICKED)
})

// The first three rows fail before the arming, so there is no permit to revoke. At zoom 1.25 a
// width of 150 is 120 CSS pixels, just where the button's box ends. The last two rows fail after
// the press: the click was made, yet the answer is `clicked: false`. The second call must add
// nothing to `acts`.
test.each<[string, string[], (page: Page) => unknown]>([
  ['button-obscured', [], (page) => (page.isCovered = true)],
  ['button-hidden', [], (page) => (page.opacity = '0')],
  ['button-outside-viewport', [], (page) => (page.width = 150)],
  ['submit-permit-unconfirmed', ['arm', 'revoke'], (page) => (page.arms = false)],
  [
    'submit-target-changed',
    ['arm', 'revoke'],
    (page) => (page.onArm = () => (page.tree.button.backendNodeId = 99)),
  ],
  ['cancelled', ['arm', 'revoke'], (page) => (page.onArm = () => page.stop.abort())],
  ['submit-permit-revoked', CLICKED, (page) => (page.intent = { revoked: true })],
  [
    'submit-intent-unconfirmed',
    CLICKED,
    (page) => (page.intent = { consumed: true, nonce: 'other' }),
  ],
])('%s spends the attempt and leaves no permit behind', async (reason, acts, arrange) => {
  const { page, submitter } = fakeWindow()
  arrange(page)
  expect(await submitter.click(ORDER)).toEqual({ clicked: false, ready: false, reason })
  expect(await submitter.click(ORDER)).toMatchObject({ reason: 'submit-consumed' })
  expect(page.acts).toEqual(acts)
})

// Each probe uncovers the button, so the covered page is ready at the second look. A foreign
// address gets one probe and no retry.
test.each<[string, (page: Page) => unknown, string[]]>([
  ['outlasts a toast', (page) => (page.isCovered = true), ['button-obscured', 'ready']],
  [
    'ends at once on another site',
    (page) => (page.href = 'https://example.com/'),
    ['unsupported-origin'],
  ],
])('the wait for the button %s', async (_behaviour, arrange, expected) => {
  const { page, submitter } = fakeWindow()
  const probes: string[] = []
  arrange(page)
  await waitForXiaohongshuFinalTarget(submitter, {
    signal: page.stop.signal,
    pollMs: 1,
    onProbe(result) {
      probes.push(result.ready ? 'ready' : result.reason)
      page.isCovered = false
    },
  })
  expect(probes).toEqual(expected)
})
