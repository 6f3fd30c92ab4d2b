// Loaded into the client's host before its own modules. Takes functions from the test over a socket
// and runs them there with Electron's API, so that a test can do what a person or the system would.
const { Module } = require('node:module')
const { connect } = require('node:net')
const path = require('node:path')
const { createInterface } = require('node:readline')
const { isMainThread } = require('node:worker_threads')
const { watchWork, whenCalm } = require('./host-calm.cjs')
const clock = require('./host-clock.cjs')
const { realDesktop } = require('./real-desktop.cjs')

let sessionCount = 0

const HOST_FOLDER = path.join('dist', 'desktop')

// Node loads this file into its module loader's thread too, where no host runs.
if (isMainThread) {
  lendClock()
  takeOrders(connect(process.env.VYR_TEST_SOCKET))
}

/** The host's modules, and only they, find the test's clock under the usual names. */
function lendClock() {
  let watched = false
  // oxlint-disable no-underscore-dangle
  const compile = Module.prototype._compile
  Module.prototype._compile = function (code, file, ...rest) {
    if (!path.dirname(file).endsWith(HOST_FOLDER)) return compile.call(this, code, file, ...rest)
    if (!watched) {
      const electron = require('electron')
      watchWork(electron)
      clock.translatePermits(electron)
      electron.app.on('session-created', () => (sessionCount += 1))
    }
    watched = true
    const load = this.require.bind(this)
    this.require = (name) => clock.modules[name] ?? load(name)
    this.lentGlobals = clock.globals
    // On the first line, so that stacks keep their line numbers.
    const names = `const { ${Object.keys(clock.globals).join()} } = module.lentGlobals;`
    return compile.call(this, `${names}(() => {${code}\n})()`, file, ...rest)
  }
}

function takeOrders(socket) {
  socket.unref()
  socket.on('error', () => {})
  const lines = createInterface({ input: socket })
  lines.on('error', () => {})
  lines.on('line', (line) => void obey(socket, line))
}

async function obey(socket, line) {
  const { id, source, argument, moveTimeByMs } = JSON.parse(line)
  let answer
  try {
    const value = await (source
      ? run(source, argument)
      : whenCalm(() => clock.moveTime(moveTimeByMs)))
    answer = { id, value }
  } catch (error) {
    answer = { id, error: String(error?.stack ?? error) }
  }
  socket.write(`${JSON.stringify(answer)}\n`)
}

function run(source, argument) {
  // oxlint-disable-next-line no-implied-eval, no-new-func
  const work = new Function(`return (${source})`)()
  return work(host(), argument)
}

function host() {
  const electron = require('electron')
  return Object.assign(Object.create(electron), {
    partitionCount: () => sessionCount - 1,
    desktop: electron.desktop ?? realDesktop(electron),
  })
}
