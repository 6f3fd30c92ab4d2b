import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { setTimeout as sleep } from 'node:timers/promises'
import { gzipSync } from 'node:zlib'
import { chromium } from 'playwright-core'
import { runnerImport } from 'vite'
import { findTestBrowser } from './browsers.mjs'
import { ensurePackages, main, root, run } from './setup.mjs'

const RUNS = 5
const MB = 1024 * 1024
const DOWNLOAD_BYTES = 200 * MB
const UPLOAD_BYTES = 80 * MB

/** The moment at which the sign-in page stood before the user, on the clock of this computer. */
const SIGN_IN_SHOWN = `new Promise((resolve) => {
  const look = () => {
    if (!document.getElementById('login-user')) return setTimeout(look, 5)
    new PerformanceObserver((paints) => {
      resolve(performance.timeOrigin + paints.getEntries().at(-1).startTime)
    }).observe({ type: 'largest-contentful-paint', buffered: true })
  }
  look()
})`

const SCRIPTS = `performance.getEntriesByType('resource')
  .map(({ name }) => new URL(name).pathname)
  .filter((path) => path.endsWith('.js'))`

const DOWNLOAD = `(async () => {
  const begun = performance.now()
  const reader = (await fetch('/downloads/big.bin')).body.getReader()
  let bytes = 0
  for (let part = await reader.read(); !part.done; part = await reader.read()) bytes += part.value.length
  if (bytes !== ${DOWNLOAD_BYTES}) throw new Error('the download is incomplete: ' + bytes)
  return performance.now() - begun
})()`

const UPLOAD = `(async () => {
  const body = new FormData()
  body.set('file', new Blob([new Uint8Array(${UPLOAD_BYTES})]), 'video.mp4')
  const begun = performance.now()
  const bytes = Number(await (await fetch('/api/upload', { method: 'POST', body })).text())
  if (!(bytes > ${UPLOAD_BYTES})) throw new Error('the upload is incomplete: ' + bytes)
  return performance.now() - begun
})()`

/** Serves and takes large files without doing anything else with them. */
async function serveTransfers() {
  const server = createServer((request, response) => void answer(request, response)).listen(
    0,
    '127.0.0.1',
  )
  await once(server, 'listening')
  const { port } = /** @type {import('node:net').AddressInfo} */ (server.address())
  return {
    origin: `http://127.0.0.1:${port}`,
    close() {
      server.closeAllConnections()
      server.close()
    },
  }
}

/** @param {() => Promise<unknown>} measure */
async function median(measure) {
  const values = []
  for (let turn = 0; turn < RUNS; turn++) {
    values.push(Number(await measure()))
    await sleep(50)
  }
  return values.toSorted((a, b) => a - b)[Math.floor(RUNS / 2)] ?? NaN
}

/** @param {string} what
 * @param {string} unit
 * @param {number} aim
 * @param {{ client: number, bare: number }} values */
function compare(what, unit, aim, { client, bare }) {
  const times = client / bare
  console.log(
    `${mark(times <= aim)} ${what}: ${client.toFixed(0)} ${unit}, bare browser ${bare.toFixed(0)} ${unit}, ` +
      `${times.toFixed(2)} times (aim ${aim.toFixed(2)})`,
  )
}

/** @param {string} what
 * @param {number} value
 * @param {string} unit
 * @param {number} aim */
function report(what, value, unit, aim) {
  console.log(`${mark(value < aim)} ${what}: ${value.toFixed(0)} ${unit} (aim ${aim})`)
}

/** @param {boolean} reached */
function mark(reached) {
  return reached ? '✓' : '✗'
}

const PART = Buffer.alloc(MB)

/** @param {import('node:http').IncomingMessage} request
 * @param {import('node:http').ServerResponse} response */
async function answer(request, response) {
  if (request.url === '/downloads/big.bin') {
    response.writeHead(200, { 'content-length': DOWNLOAD_BYTES })
    for (let sent = 0; sent < DOWNLOAD_BYTES; sent += MB) {
      if (!response.write(PART)) await once(response, 'drain')
    }
    response.end()
  } else if (request.url === '/api/upload') {
    let bytes = 0
    for await (const piece of request) bytes += piece.length
    response.end(String(bytes))
  } else {
    response.writeHead(request.url === '/' ? 200 : 404, { 'content-type': 'text/html' }).end()
  }
}

async function reportPublishing() {
  /** @type {{ module: typeof import('./bench-long-article.ts') }} */
  const article = await runnerImport(`${root}tools/bench-long-article.ts`)
  const pause = await article.module.longArticlePause()
  report('longest pause of the host while preparing 200,000 characters and 8 MiB', pause, 'ms', 50)

  /** @type {{ module: typeof import('./bench-many-tasks.ts') }} */
  const tasks = await runnerImport(`${root}tools/bench-many-tasks.ts`)
  const { few, many } = await tasks.module.holdingsAfterTasks()
  for (const [what, member, slack] of /** @type {const} */ ([
    // Code that runs often is compiled anew, which takes some room.
    ['KiB of memory', 'memoryKiB', 1.1],
    ['windows', 'windows', 1],
    ['temporary files', 'temporaryFiles', 1],
  ])) {
    const figures = `${many[member].toFixed(0)} after 30 tasks, ${few[member].toFixed(0)} after 3`
    console.log(`${mark(many[member] <= few[member] * slack)} ${what} of the host: ${figures}`)
  }

  /** @type {{ module: typeof import('./bench-platforms.ts') }} */
  const platforms = await runnerImport(`${root}tools/bench-platforms.ts`)
  for await (const { platformKey, waitsMs, restMs } of platforms.module.roadTimes()) {
    const what = `approval to receipt on ${platformKey}, beside ${waitsMs.toFixed(0)} ms of waits`
    report(what, restMs, 'ms', 3000)
  }
}

// Prints the figures that users feel, beside what the bare browser needs for the same: npm run bench
await main(async () => {
  await ensurePackages()
  await run('npm', ['run', 'build'])
  /** @type {{ module: typeof import('../tests/client/client.ts') }} */
  const { module } = await runnerImport(`${root}tests/client/client.ts`)
  /** @type {{ module: typeof import('./bench-host.ts') }} */
  const host = await runnerImport(`${root}tools/bench-host.ts`)
  /** @type {{ module: typeof import('./bench-video.ts') }} */
  const video = await runnerImport(`${root}tools/bench-video.ts`)
  /** @type {{ module: typeof import('./bench-queue.ts') }} */
  const queue = await runnerImport(`${root}tools/bench-queue.ts`)
  /** @type {{ module: typeof import('./bench-workspace.ts') }} */
  const workspace = await runnerImport(`${root}tools/bench-workspace.ts`)
  const server = await serveTransfers()
  const start = () => module.Client.start({ api: server.origin })
  try {
    compare('start until the sign-in page is usable', 'ms', 1.5, {
      client: await median(async () => {
        const begun = Date.now()
        const client = await start()
        const shown = Number(await client.page(SIGN_IN_SHOWN))
        await client.stop()
        return shown - begun
      }),
      bare: await median(async () => {
        const begun = performance.now()
        const browser = await chromium.launch({ executablePath: findTestBrowser() })
        await (await browser.newPage()).goto('about:blank')
        const took = performance.now() - begun
        await browser.close()
        return took
      }),
    })

    const browser = await chromium.launch({ executablePath: findTestBrowser() })
    const bare = await browser.newPage()
    await bare.goto(server.origin)
    const client = await start()
    await client.page(SIGN_IN_SHOWN)
    const pause = await host.module.longestPause(client, async () => {
      compare(`download of ${DOWNLOAD_BYTES / MB} MB`, 'ms', 4 / 3, {
        client: await median(() => client.page(DOWNLOAD)),
        bare: await median(() => bare.evaluate(DOWNLOAD)),
      })
      compare(`upload of ${UPLOAD_BYTES / MB} MB`, 'ms', 2, {
        client: await median(() => client.page(UPLOAD)),
        bare: await median(() => bare.evaluate(UPLOAD)),
      })
    })
    report('longest pause of the host while forwarding them', pause, 'ms', 50)
    /** @type {string[]} */
    const scripts = await client.page(SCRIPTS)
    const sizes = scripts.map((path) => gzipSync(readFileSync(`${root}web/dist${path}`)).length)
    report('scripts of the sign-in page, gzip', sizes.reduce((a, b) => a + b, 0) / 1024, 'KB', 150)
    await client.stop()
    await browser.close()

    for await (const [work, pauseMs] of host.module.hostPauses()) {
      report(`longest pause of the host while ${work}`, pauseMs, 'ms', 50)
    }

    /** @type {{ module: typeof import('./bench-window.ts') }} */
    const window = await runnerImport(`${root}tools/bench-window.ts`)
    for (const { what, ...times } of await window.module.commandCosts(server.origin)) {
      compare(`a page command that ${what}`, 'µs', 2, times)
    }

    const costs = await video.module.videoUploadCosts()
    report('longest pause of the host while uploading a video of 500 MiB', costs.pauseMs, 'ms', 50)
    report('memory that the host needs for it', costs.grownBytes / MB, 'MiB', 100)

    await reportPublishing()

    const idle = await queue.module.idleQueueCosts()
    report('an idle queue over 2,000 records, of a core', idle.corePercent * 10, '‰', 10)
    report('longest pause of the host beside it', idle.pauseMs, 'ms', 50)

    /** @type {{ module: typeof import('./bench-report.ts') }} */
    const taskReport = await runnerImport(`${root}tools/bench-report.ts`)
    const long = await taskReport.module.taskReportCosts()
    report('first rows of a task report with 5,000 answers', long.firstRowsMs, 'ms', 1000)
    report('slowest answer to a key or click in it', long.slowestMs, 'ms', 100)

    /** @type {{ module: typeof import('./bench-sources.ts') }} */
    const sources = await runnerImport(`${root}tools/bench-sources.ts`)
    const cited = await sources.module.sourcesPageCosts()
    report('first rows of 20,000 citation records, after the reply', cited.firstRowsMs, 'ms', 1000)
    report('slowest answer to a key or click there', cited.slowestMs, 'ms', 100)

    /** @type {{ module: typeof import('./bench-questions.ts') }} */
    const questions = await runnerImport(`${root}tools/bench-questions.ts`)
    const slowest = await questions.module.slowestQuestionInput(root, findTestBrowser())
    report('slowest key or click among 10,000 questions', slowest, 'ms', 100)

    for await (const [what, ms, aim] of workspace.module.workspaceFigures(
      root,
      findTestBrowser(),
    )) {
      report(`10,000 articles and 20,000 tasks: ${what}`, ms, 'ms', aim)
    }
  } finally {
    server.close()
  }
})
