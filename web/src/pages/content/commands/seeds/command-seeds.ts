import { ENGINE_KEYS } from '#bridge/platforms.ts'
import { oneOf } from '#bridge/shapes.ts'
import { ConsoleApi } from '../../../../api/index.ts'
import { parseQuestionList, type QuestionRecord } from '../../../../contracts/brand/keywords.ts'
import {
  readMonitorJob,
  readMonitorRow,
  readMonitorTask,
  readOptimizationPlan,
  type MonitorJob,
  type MonitorTask,
  type OptimizationPlan,
} from '../../../../contracts/monitoring/monitor-records.ts'
import { ensure, listFromReply, matches } from '../../../../contracts/readers.ts'
import { contentDirectionKey } from '../../../../domain/content.ts'
import {
  buildOptimizationInsights,
  type OptimizationInsight,
} from '../../../../features/monitor-insights/optimization-insights.ts'
import { currentOwner } from '../../../../session/owner.ts'
import { EMPTY_DRAFT, type CommandForm } from '../command-draft.ts'

/** A source in monitoring, as the service has it now, and the command that starts from it. */
export interface CommandSeed {
  form: CommandForm
  question: string
  /** What the source says, in one line. */
  summary: string
}

const isSourceId = matches(/^[\w-]{1,128}$/u)

export async function loadInsightSeed(
  taskId: string,
  jobId: string,
  engine: string,
): Promise<CommandSeed> {
  ensure(
    isSourceId(taskId) && isSourceId(jobId) && oneOf(['all', ...ENGINE_KEYS])(engine),
    '监控来源地址无效，请从监控详情重新选择建议。',
  )
  const [task, jobs, rows, questions] = await Promise.all([
    ConsoleApi.getMonitor(taskId).then(readMonitorTask),
    ConsoleApi.monitorJobs(taskId).then((reply) => listFromReply(reply).map(readMonitorJob)),
    ConsoleApi.monitorResults(taskId).then((reply) => listFromReply(reply).map(readMonitorRow)),
    ConsoleApi.questions().then(parseQuestionList),
  ])
  ensure(
    task.id === taskId && task.userId === currentOwner().userId,
    '当前账号或监控来源已变化，请重新打开建议。',
  )
  const insight = buildOptimizationInsights(task, jobs, rows, { engine }).find(
    ({ job }) => job.id === jobId,
  )
  ensure(
    insight !== undefined,
    '此问题已有新的监控任务或原任务不可用，请返回监控详情查看最新建议。',
  )
  const { successful, missingBrand } = insight
  return {
    ...commandDraftFromInsight(task, insight, questions),
    summary: `品牌：${task.brandName} · 有效回答 ${successful.length} 个，未识别到品牌 ${missingBrand.length} 个。`,
  }
}

export async function loadPlanSeed(taskId: string, planId: string): Promise<CommandSeed> {
  ensure(isSourceId(taskId) && isSourceId(planId), '优化计划地址无效')
  const [plans, questions] = await Promise.all([
    ConsoleApi.monitorPlans(taskId).then((reply) => listFromReply(reply).map(readOptimizationPlan)),
    ConsoleApi.questions().then(parseQuestionList),
  ])
  const { userId } = currentOwner()
  const plan = plans.find(
    (one) => one.id === planId && one.userId === userId && one.taskId === taskId,
  )
  ensure(plan !== undefined, '当前账号或优化计划已变化')
  const question = findUnchanged(questions, plan)
  ensure(
    plan.decision === 'accepted' &&
      !plan.templateId &&
      plan.sourceCurrent &&
      question !== undefined,
    '计划已有指令、暂不处理或来源已变化，请返回计划核对',
  )
  return { ...seedFrom(question, plan.brandName), summary: plan.brandName }
}

function commandDraftFromInsight(
  task: MonitorTask,
  insight: OptimizationInsight,
  questions: readonly QuestionRecord[],
) {
  ensure(insight.canPrepare, '当前样本不适合准备内容，请返回监控详情核对最新结果。')
  const question = findUnchanged(questions, insight.job)
  ensure(question !== undefined, '提问词已删除或修改，请先重新监控，原指令草稿未改变。')
  return seedFrom(question, task.brandName)
}

/** The library's question, unless it was deleted, moved or reworded since it was asked. */
function findUnchanged(library: readonly QuestionRecord[], asked: MonitorJob | OptimizationPlan) {
  return library.find(
    ({ id, keywordId, question }) =>
      id === asked.questionId && keywordId === asked.keywordId && question === asked.question,
  )
}

function seedFrom({ id, question, direction }: QuestionRecord, brandName: string) {
  const form: CommandForm = {
    ...EMPTY_DRAFT.form,
    name: `监控优化 · ${question}`.slice(0, 100),
    brandName,
    direction: contentDirectionKey(direction) || 'solution',
    questionIds: [id],
  }
  return { form, question }
}
