// Loaded into the client's host before its own modules. Takes functions from the test over a socket
// and runs them there with Electron's API, so that a test can do what a person or the system would.
const { connect } = require('node:net')
const { createInterface } = require('node:readline')
const { isMainThread } = require('node:worker_threads')

// Node loads this file into its module loader's thread too, where no host runs.
if (isMainThread) takeOrders(connect(process.env.VYR_TEST_SOCKET))

function takeOrders(socket) {
  socket.unref()
  socket.on('error', () => {})
  const lines = createInterface({ input: socket })
  lines.on('error', () => {})
  lines.on('line', (line) => void obey(socket, line))
}

async function obey(socket, line) {
  const { id, source, argument } = JSON.parse(line)
  let answer
  try {
    // oxlint-disable-next-line no-implied-eval, no-new-func
    const work = new Function(`return (${source})`)()
    answer = { id, value: await work(require('electron'), argument) }
  } catch (error) {
    answer = { id, error: String(error?.stack ?? error) }
  }
  socket.write(`${JSON.stringify(answer)}\n`)
}
