import type { EngineKey } from '#bridge/platforms.ts'
import type { Store } from '../../store.ts'

/** A brand that is followed in the answers of the engines. */
export interface MonitorTask {
  id: string
  userId: string
  brandName: string
  brandDomain: string
  version: number
  hiddenResultIds: string[]
  hiddenCitationIds: string[]
  /** Asks the questions of an evaluation, and is no part of the library. */
  isEvaluation: boolean
  createdAt: string
}

/** One asking of one question. */
export interface MonitorJob {
  id: string
  taskId: string
  userId: string
  keywordId: string
  keyword: string
  questionId: string
  question: string
  engines: EngineKey[]
  status: 'queued' | 'running' | 'done' | 'failed' | 'cancelled'
  progress: number
  runId: string
  /** The plan that made it. */
  schedule?: { id: string; dueAt: string }
  createdAt: string
  updatedAt: string
}

/** What one engine answered. */
export interface MonitorResult {
  id: string
  taskId: string
  userId: string
  jobId: string
  runId: string
  questionId: string
  question: string
  engine: EngineKey
  createdAt: string
  observedAt: string
  /** Why there is no answer; everything below is then empty. */
  error: string
  answer: string
  answerSnippet: string
  mentioned: boolean
  /** Among the brands that the answer lists; 0 when it doesn't list this one. */
  rank: number
  sentiment: 'positive' | 'neutral' | 'negative' | ''
  competitors: string[]
  brandMentions: { brandName: string; isOwn: boolean; sentiment: string; snippet: string }[]
  contactExposed: boolean
  contactHits: { kind: 'phone' | 'wechat' | 'website' | 'domain'; value: string }[]
  citations: { title: string; url: string }[]
  citationIds: string[]
  citationOwnership: ('own' | 'third_party')[]
  ownCitationCount: number
  thirdPartyCitationCount: number
  process: {
    thinking: { text: string; state: string }
    search: { steps: string[]; state: string }
    references: { kind: string; url: string; title: string }[]
  }
}

export function newMonitorTask(
  store: Store,
  task: Pick<MonitorTask, 'userId' | 'brandName' | 'brandDomain' | 'isEvaluation'> &
    Partial<MonitorTask>,
): MonitorTask {
  const created = {
    id: `monitor-${crypto.randomUUID()}`,
    version: 1,
    hiddenResultIds: [],
    hiddenCitationIds: [],
    createdAt: store.now().toISOString(),
    ...task,
  }
  store.monitorTasks.set(created.id, created)
  return created
}

/** Has a desktop client ask a question as soon as one can. */
export function queueMonitorJob(
  store: Store,
  { id: taskId, userId }: MonitorTask,
  asked: Pick<MonitorJob, 'questionId' | 'question' | 'engines'> & Partial<MonitorJob>,
): MonitorJob {
  const time = store.now().toISOString()
  const job: MonitorJob = {
    id: crypto.randomUUID(),
    taskId,
    userId,
    keywordId: '',
    keyword: '',
    status: 'queued',
    progress: 0,
    runId: crypto.randomUUID(),
    createdAt: time,
    updatedAt: time,
    ...asked,
  }
  store.monitorJobs.set(job.id, job)
  return job
}

export function monitorJobsOf(store: Store, id: string): MonitorJob[] {
  return [...store.monitorJobs.values()].filter(({ taskId }) => taskId === id)
}
