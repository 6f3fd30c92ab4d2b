import { ConsoleApi } from '../../../api/index.ts'
import {
  ids,
  readMonitorJob,
  readMonitorRow,
  readMonitorTask,
  texts,
  type MonitorJob,
} from '../../../contracts/monitoring/monitor-records.ts'
import { asObject, listFromReply, textOr } from '../../../contracts/readers.ts'
import { contactProfile } from '../shared/evidence/answer-attribution.ts'

export type Overview = Awaited<ReturnType<typeof loadOverview>>
export type LibraryKeyword = Overview['keywords'][number]
export type TaskProgress = Awaited<ReturnType<typeof loadTaskProgress>>

/** What there is to ask, and the tasks to ask it for. */
export async function loadOverview() {
  const [keywords, questionList, tasks, brand] = await Promise.all([
    ConsoleApi.keywords(),
    ConsoleApi.questions(),
    ConsoleApi.monitor(),
    ConsoleApi.brand(),
  ])
  const questions = records(questionList).map((question) => ({
    ...ids(question, ['id', 'keywordId']),
    ...texts(question, ['question']),
  }))
  return {
    keywords: records(keywords).map((keyword) => {
      const { id } = ids(keyword, ['id'])
      return {
        id,
        keyword: textOr(keyword.keyword, ''),
        questions: questions.filter(({ keywordId }) => keywordId === id),
      }
    }),
    tasks: listFromReply(tasks).map(readMonitorTask),
    brandName: textOr(asObject(brand).brandName, ''),
    brandDomain: contactProfile(brand).brandDomain,
  }
}

export async function loadTaskProgress(taskId: string) {
  const [jobs, results] = await Promise.all([
    ConsoleApi.monitorJobs(taskId),
    ConsoleApi.monitorResults(taskId),
  ])
  return {
    jobs: listFromReply(jobs).map(readMonitorJob),
    results: listFromReply(results).map(readMonitorRow),
  }
}

/** The latest asking of a question, with what it has brought so far. */
export function latestAsking({ jobs, results }: TaskProgress, questionId: string) {
  let job: MonitorJob | undefined
  for (const candidate of jobs) {
    if (candidate.questionId !== questionId) continue
    if (!job || candidate.createdAt > job.createdAt) job = candidate
  }
  const runId = job?.runId
  return { job, rows: runId ? results.filter((row) => row.runId === runId) : [] }
}

function records(reply: unknown): Record<string, unknown>[] {
  return listFromReply(reply).map(asObject)
}
