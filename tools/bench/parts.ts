import { hostPauses } from './host.ts'
import { longArticlePause } from './long-article.ts'
import { holdingsAfterTasks } from './many-tasks.ts'
import { monitoringFigures } from './monitoring.ts'
import { roadTimes } from './platforms.ts'
import { slowestQuestionInput } from './questions.ts'
import { idleQueueCosts } from './queue.ts'
import { taskReportCosts } from './report.ts'
import { sourcesPageCosts } from './sources.ts'
import { videoDownloadCosts } from './video-download.ts'
import { videoUploadCosts } from './video.ts'
import { commandCosts } from './window.ts'
import { workspaceFigures } from './workspace.ts'
import { compare, print, report } from './figures.ts'
import { reportStart, reportTransfers, withBareService } from './start-and-transfers.ts'

const MIB = 1024 * 1024

/** What the bench measures, with the aim of each figure. */
export const PARTS: Record<string, () => Promise<void>> = {
  start: () => withBareService(reportStart),
  transfers: () => withBareService(reportTransfers),

  async pauses() {
    for await (const [work, pauseMs] of hostPauses()) {
      report(`longest pause of the host while ${work}`, pauseMs, 'ms', 50)
    }
    const pause = await longArticlePause()
    report(
      'longest pause of the host while preparing 200,000 characters and 8 MiB',
      pause,
      'ms',
      50,
    )
  },

  commands: () =>
    withBareService(async (origin) => {
      for (const { what, ...times } of await commandCosts(origin)) {
        compare(`a page command that ${what}`, 'µs', 2, times)
      }
    }),

  async video() {
    const { pauseMs, grownBytes } = await videoUploadCosts()
    report('longest pause of the host while uploading a video of 500 MiB', pauseMs, 'ms', 50)
    report('memory that the host needs for it', grownBytes / MIB, 'MiB', 100)
  },

  async download() {
    const { pauseMs, grownBytes, filesLeft } = await videoDownloadCosts()
    report('longest pause of the host while downloading a video of 500 MiB', pauseMs, 'ms', 50)
    report('memory that the host needs for it', grownBytes / MIB, 'MiB', 100)
    print(filesLeft === 0, `temporary files that are left of it: ${filesLeft}`)
  },

  async tasks() {
    const { few, many } = await holdingsAfterTasks()
    for (const [what, member, slack] of [
      // Code that runs often is compiled anew, which takes some room.
      ['KiB of memory', 'memoryKiB', 1.1],
      ['windows', 'windows', 1],
      ['temporary files', 'temporaryFiles', 1],
    ] as const) {
      const figures = `${many[member].toFixed(0)} after 30 tasks, ${few[member].toFixed(0)} after 3`
      print(many[member] <= few[member] * slack, `${what} of the host: ${figures}`)
    }
  },

  async platforms() {
    for await (const { name, waitsMs, restMs } of roadTimes()) {
      const what = `approval to receipt on ${name}, beside ${waitsMs.toFixed(0)} ms of waits`
      report(what, restMs, 'ms', 3000)
    }
  },

  async queue() {
    const { corePercent, requestsPercent, pauseMs } = await idleQueueCosts()
    const what = `an idle queue over 2,000 records, of a core, beside ${(requestsPercent * 10).toFixed(0)} ‰ for its requests`
    report(what, (corePercent - requestsPercent) * 10, '‰', 10)
    report('longest pause of the host beside it', pauseMs, 'ms', 50)
  },

  async monitoring() {
    for await (const figure of monitoringFigures()) report(...figure)
  },

  async report() {
    const { firstRowsMs, slowestMs } = await taskReportCosts()
    report('first rows of a task report with 5,000 answers', firstRowsMs, 'ms', 1000)
    report('slowest answer to a key or click in it', slowestMs, 'ms', 100)
  },

  async sources() {
    const { firstRowsMs, slowestMs } = await sourcesPageCosts()
    report('first rows of 20,000 citation records, after the reply', firstRowsMs, 'ms', 1000)
    report('slowest answer to a key or click there', slowestMs, 'ms', 100)
  },

  async questions() {
    const slowestMs = await slowestQuestionInput()
    report('slowest key or click among 10,000 questions', slowestMs, 'ms', 100)
  },

  async workspace() {
    for await (const [what, ms, aim] of workspaceFigures()) {
      report(`10,000 articles and 20,000 tasks: ${what}`, ms, 'ms', aim)
    }
  },
}
