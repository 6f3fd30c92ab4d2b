import { ConsoleApi } from '../../../api/index.ts'
import { asText, eachOf, lenient } from '../../../contracts/lenient.ts'
import {
  readMonitorJob,
  readMonitorRow,
  readMonitorTask,
  type MonitorJob,
} from '../../../contracts/monitoring/monitor-records.ts'
import { asObject, readId } from '../../../contracts/readers.ts'
import { groupBy } from '../../../domain/group-by.ts'
import { contactProfile } from '../shared/evidence/answer-attribution.ts'

export type Overview = Awaited<ReturnType<typeof loadOverview>>
export type LibraryKeyword = Overview['keywords'][number]
export type TaskProgress = Awaited<ReturnType<typeof loadTaskProgress>>

const readKeywords = eachOf(lenient({ id: readId, keyword: asText }))
const readQuestions = eachOf(lenient({ id: readId, keywordId: readId, question: asText }))
const readTasks = eachOf(readMonitorTask)
const readJobs = eachOf(readMonitorJob)
const readResults = eachOf(readMonitorRow)

/** What there is to ask, and the tasks to ask it for. */
export async function loadOverview() {
  const [keywords, questionList, tasks, brand] = await Promise.all([
    ConsoleApi.keywords(),
    ConsoleApi.questions(),
    ConsoleApi.monitor(),
    ConsoleApi.brand(),
  ])
  const questions = readQuestions(questionList)
  return {
    keywords: readKeywords(keywords).map((keyword) => ({
      ...keyword,
      questions: questions.filter(({ keywordId }) => keywordId === keyword.id),
    })),
    tasks: readTasks(tasks),
    brandName: asText(asObject(brand).brandName),
    brandDomain: contactProfile(brand).brandDomain,
  }
}

export async function loadTaskProgress(taskId: string) {
  const [jobs, results] = await Promise.all([
    ConsoleApi.monitorJobs(taskId),
    ConsoleApi.monitorResults(taskId),
  ])
  return {
    jobs: readJobs(jobs),
    results: readResults(results),
  }
}

/** The latest asking of a question, with what each engine answered last, or how it failed. */
export function latestAsking({ jobs, results }: TaskProgress, questionId: string) {
  let job: MonitorJob | undefined
  for (const candidate of jobs) {
    if (candidate.questionId !== questionId) continue
    if (!job || candidate.createdAt > job.createdAt) job = candidate
  }
  const newestFirst = results
    .filter(({ jobId }) => jobId === job?.id)
    .toSorted((a, b) => b.createdAt.localeCompare(a.createdAt))
  // Engines may be asked in a run each, some of them once more.
  const byEngine = groupBy(newestFirst, ({ engine }) => engine)
  const rows = [...byEngine.values()].flatMap(
    (own) => own.find(({ error }) => error === '') ?? own[0] ?? [],
  )
  return { job, rows }
}
