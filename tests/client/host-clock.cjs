// The clock and the timers that the host's own modules get in a test. Time flows as usual, and can
// be moved on. Node, the runtime and what a test sends into the host keep the computer's time.
const { AsyncResource } = require('node:async_hooks')
const timerPromises = require('node:timers/promises')

/** A client that starts late in a test joins the time that has passed. */
let aheadMs = Number(process.env.VYR_TEST_AHEAD_MS ?? 0)
const pending = new Set()
const LONGEST_DELAY_MS = 2 ** 31 - 1
const PERMIT_END = /("name":"final-form-guard-arm".*?"expiresAt":)(\d+)/u

const now = () => Date.now() + aheadMs
const elapsed = () => performance.now() + aheadMs

/** As much of Node's `Timeout` as a program can use. */
class Timer {
  constructor(work, delayMs, repeats) {
    // Set anew by a move, the timer must still run in the context of whoever asked for it.
    this.work = AsyncResource.bind(work)
    this.delayMs = delayMs >= 1 && delayMs <= LONGEST_DELAY_MS ? Number(delayMs) : 1
    this.repeats = repeats
    this.keepsAlive = true
    this.closed = false
    this.refresh()
  }

  refresh() {
    if (this.closed) return this
    this.dueAt = elapsed() + this.delayMs
    pending.add(this)
    this.arm(this.delayMs)
    return this
  }

  arm(delayMs) {
    clearTimeout(this.real)
    this.real = setTimeout(() => {
      if (this.repeats) this.refresh()
      else pending.delete(this)
      this.work()
    }, delayMs)
    if (!this.keepsAlive) this.real.unref()
  }

  close() {
    this.closed = true
    pending.delete(this)
    clearTimeout(this.real)
    return this
  }

  ref() {
    this.keepsAlive = true
    this.real.ref()
    return this
  }

  unref() {
    this.keepsAlive = false
    this.real.unref()
    return this
  }

  hasRef() {
    return this.keepsAlive
  }
}

/**
 * Moves the time on, as for a computer that slept: what has become due runs once, earliest first.
 * Settles when it has run.
 */
async function moveTime(byMs) {
  aheadMs += byMs
  const movedTo = elapsed()
  for (const timer of [...pending].toSorted((a, b) => a.dueAt - b.dueAt)) {
    timer.arm(Math.max(1, Math.ceil(timer.dueAt - movedTo)))
  }
  await timerPromises.setTimeout(1)
}

function wait(delayMs, value, { signal, ref = true } = {}) {
  return new Promise((resolve, reject) => {
    const abort = () => {
      timer.close()
      const error = new Error('The operation was aborted', { cause: signal.reason })
      reject(Object.assign(error, { name: 'AbortError', code: 'ABORT_ERR' }))
    }
    const timer = new Timer(() => {
      signal?.removeEventListener('abort', abort)
      resolve(value)
    }, delayMs)
    if (!ref) timer.unref()
    if (signal?.aborted) abort()
    else signal?.addEventListener('abort', abort, { once: true })
  })
}

async function* ticks(delayMs, value, options) {
  for (;;) yield await wait(delayMs, value, options)
}

function timeoutSignal(delayMs) {
  const expiry = new AbortController()
  const reason = new DOMException('The operation was aborted due to timeout', 'TimeoutError')
  new Timer(() => expiry.abort(reason), delayMs).unref()
  return expiry.signal
}

/** The original with some other members, so that `instanceof` still holds for what others made. */
function except(original, members, traps = {}) {
  const get = (target, name) => (Object.hasOwn(members, name) ? members[name] : target[name])
  return new Proxy(original, { get, ...traps })
}

const clear = (timer) => (timer instanceof Timer ? void timer.close() : clearTimeout(timer))

const timers = {
  setTimeout: (work, delayMs, ...values) => new Timer(() => work(...values), delayMs, false),
  setInterval: (work, delayMs, ...values) => new Timer(() => work(...values), delayMs, true),
  clearTimeout: clear,
  clearInterval: clear,
}

const globals = {
  ...timers,
  Date: except(
    Date,
    { now },
    { construct: (_, values) => (values.length > 0 ? new Date(...values) : new Date(now())) },
  ),
  performance: except(performance, { now: elapsed }),
  AbortSignal: except(AbortSignal, { timeout: timeoutSignal }),
}

const modules = {
  'node:timers': { ...require('node:timers'), ...timers },
  'node:timers/promises': { ...timerPromises, setTimeout: wait, setInterval: ticks },
  'node:perf_hooks': { ...require('node:perf_hooks'), performance: globals.performance },
}

/**
 * On a real computer host and pages have one clock. Here pages stay behind, and Xiaohongshu's guard
 * would refuse a permit that seems to last too long: its end is told in the page's time.
 */
function translatePermits({ app }) {
  const inPageTime = (script) => ({
    ...script,
    code: script.code.replace(PERMIT_END, (_all, before, end) => `${before}${end - aheadMs}`),
  })
  app.on('browser-window-created', (_event, { webContents }) => {
    const run = webContents.executeJavaScriptInIsolatedWorld.bind(webContents)
    webContents.executeJavaScriptInIsolatedWorld = (world, scripts, ...more) =>
      run(world, scripts.map(inPageTime), ...more)
  })
}

module.exports = { globals, modules, moveTime, translatePermits }
