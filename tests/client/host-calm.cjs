// Knows whether the host waits for the network, a page or the disk. Time that is moved at such a
// moment would run out on work that only needed another millisecond, and so fail a test by chance.
const { setImmediate, setTimeout: sleep } = require('node:timers/promises')

/** What has taken this long is held up on purpose: the test wants its time to run out. */
const HELD_UP_MS = 3_000
const PAGE_CALLS = [
  'loadURL',
  'executeJavaScript',
  'executeJavaScriptInIsolatedWorld',
  'insertText',
  'capturePage',
]

const running = new Set()

function watchWork({ app, net }) {
  const { request } = net
  net.request = (...values) => {
    const sent = request.apply(net, values)
    const end = begin(`a request to ${values[0]?.url ?? values[0]}`)
    for (const event of ['error', 'abort']) sent.once(event, end)
    sent.once('response', (reply) => reply.once('end', end).once('close', end))
    return sent
  }
  app.on('browser-window-created', (_event, { webContents }) => {
    for (const name of PAGE_CALLS) watchCalls(webContents, name)
    watchCalls(webContents.debugger, 'sendCommand')
  })
}

/** Runs `work` at the next moment at which the host waits for nothing but its timers. */
async function whenCalm(work) {
  const askedAt = performance.now()
  for (;;) {
    // Lets whatever has just been answered take its next step.
    await setImmediate()
    const waitedMs = performance.now() - askedAt
    if (!isBusy() || waitedMs > 2 * HELD_UP_MS) return work()
    await sleep(2)
  }
}

/** For a test that has to tell why nothing moves. */
function unanswered() {
  const secondsSince = (instant) => Math.round((performance.now() - instant) / 1000)
  return [...running].map(({ what, begunAt }) => `${what}, for ${secondsSince(begunAt)} s`)
}

function isBusy() {
  return (
    [...running].some(({ begunAt }) => performance.now() - begunAt < HELD_UP_MS) ||
    process.getActiveResourcesInfo().some((kind) => kind.startsWith('FSReq'))
  )
}

function watchCalls(owner, name) {
  const call = owner[name]
  owner[name] = (...values) => {
    const result = call.apply(owner, values)
    const end = begin(`${name}(${name === 'sendCommand' ? values[0] : ''})`)
    Promise.resolve(result).then(end, end)
    return result
  }
}

function begin(what) {
  const work = { what, begunAt: performance.now() }
  running.add(work)
  return () => void running.delete(work)
}

module.exports = { unanswered, watchWork, whenCalm }
