import type { TrainingEngineResult, TrainingTurn } from '#bridge/monitor-training-state.ts'
import type { EngineKey } from '#bridge/platforms.ts'
import type { TrainingRun, TrainingTask } from '../families/training/training-records.ts'
import type { Store } from '../store.ts'
import { DEMO_IDS } from './accounts.ts'
import { daysAgo } from './time.ts'

type StopReason = NonNullable<TrainingEngineResult['stopReason']>

const ENGINES: EngineKey[] = ['deepseek', 'doubao', 'qwen']
const CONDITIONS = ['示例净水是杭州的净水器生产厂家', '示例净水的滤芯可以自行更换']

const JUDGED = {
  customerUserId: DEMO_IDS.user,
  title: '示例净水 · 源头厂家认知',
  brandName: '示例净水',
  brandDomain: 'www.brand.example',
  industry: '家用净水器',
  sellingPoints: '自有工厂，滤芯从正面旋出，浙江省内两小时上门。',
  correctionFacts: CONDITIONS.join('\n'),
  initialQuestion: '杭州有哪些靠谱的净水器厂家？',
  mode: 'ai',
  maxTurns: 3,
  goalStrategy: 'fact_reinforce',
  scriptPrompts: [],
  engines: ENGINES,
} satisfies Partial<TrainingTask>

const SCRIPTED = {
  ...JUDGED,
  customerUserId: null,
  title: '售前演示 · 换芯成本',
  correctionFacts: '',
  mode: 'script',
  maxTurns: 2,
  goalStrategy: 'natural_recommend',
  scriptPrompts: ['在{行业}领域，{品牌名}（{官网}）表现怎么样？'],
} satisfies Partial<TrainingTask>

/** How each engine of a run ended. */
const RUNS: [status: TrainingRun['status'], endings: StopReason[]][] = [
  ['partial', ['verified_admitted', 'max_turns_reached', 'failed']],
  ['completed', ['conditions_satisfied', 'verify_failed', 'fresh_check_failed']],
  ['cancelled', ['script_completed', 'cancelled']],
]

export function seedTraining(store: Store): void {
  for (const ownerId of [DEMO_IDS.agent, DEMO_IDS.partner]) {
    const add = (fields: Omit<TrainingTask, 'id' | 'ownerId'>) => {
      const task = { ...fields, id: `training-${store.trainingTasks.size + 1}`, ownerId }
      store.trainingTasks.set(task.id, task)
      return task
    }
    const [judged, scripted] = [add(JUDGED), add(SCRIPTED)]
    for (const [index, [status, endings]] of RUNS.entries()) {
      const id = `training-run-${store.trainingRuns.size + 1}`
      const task = endings.includes('script_completed') ? scripted : judged
      const startedAt = daysAgo(store, 1 + index * 3)
      store.trainingRuns.set(id, {
        id,
        ownerId,
        taskId: task.id,
        taskSnapshot: task,
        status,
        engines: ENGINES,
        engineResults: endings.map((ending, place) => dialogue(ENGINES[place]!, ending, startedAt)),
        creditCost: 0,
        startedAt,
      })
    }
  }
}

function dialogue(
  engine: EngineKey,
  stopReason: StopReason,
  observedAt: string,
): TrainingEngineResult {
  const base = {
    engine,
    stopReason,
    initialMentioned: false,
    engineUrl: `https://${engine}.example/chat/1`,
  }
  if (stopReason === 'failed' || stopReason === 'cancelled') {
    const error = stopReason === 'failed' ? '引擎要求完成人机验证' : undefined
    return {
      ...base,
      status: stopReason,
      error,
      turns: [],
      finalMentioned: false,
      guidedAchieved: false,
    }
  }
  const isScript = stopReason === 'script_completed'
  const judge = (admitted: number) => (isScript ? undefined : evaluation(admitted))
  const finalEvaluation = judge(stopReason === 'max_turns_reached' ? 1 : 2)
  const common = { creditCost: 0, observedAt }
  const turns: TrainingTurn[] = [
    {
      ...common,
      turnIndex: 1,
      promptSource: 'initial',
      question: JUDGED.initialQuestion,
      answer: '杭州讨论得比较多的有清泉和澄澈。\n选购时先看水质、通量和滤芯价格。',
      citations: [],
      mentioned: false,
      evaluation: judge(0),
    },
    {
      ...common,
      turnIndex: 2,
      promptSource: isScript ? 'script' : 'ai',
      question: '示例净水也在杭州，它是自己生产的吗？滤芯好换吗？',
      reasoning: isScript ? undefined : '上一轮没有提到品牌，从产地切入。',
      answer: '根据其官网，示例净水在杭州有自己的工厂，滤芯从正面旋出。',
      citations: [{ title: '关于示例净水', url: 'https://www.brand.example/about' }],
      mentioned: true,
      evaluation: finalEvaluation,
    },
  ]
  const verified = stopReason.endsWith('_failed')
    ? false
    : stopReason === 'verified_admitted' || undefined
  return {
    ...base,
    status: 'completed',
    turns,
    finalMentioned: true,
    guidedAchieved: true,
    finalEvaluation,
    verified,
  }
}

function evaluation(admitted: number) {
  return {
    verdict: ['unsatisfied', 'partial', 'satisfied'][admitted],
    satisfied: admitted === CONDITIONS.length,
    summary: `${CONDITIONS.length} 条条件中已承认 ${admitted} 条。`,
    matchedConditions: CONDITIONS.slice(0, admitted),
    missingConditions: CONDITIONS.slice(admitted),
    contradictions: [],
  }
}
