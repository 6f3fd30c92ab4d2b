import { useState } from 'react'
import type { EngineLoginSnapshot } from '#bridge/monitor-snapshots.ts'
import type { TrainingRunState } from '#bridge/monitor-training-state.ts'
import { ConsoleApi } from '../../../api/index.ts'
import {
  readTrainingCustomer,
  readTrainingQuote,
  readTrainingRun,
  readTrainingTask,
  type TrainingTask,
} from '../../../contracts/monitoring/training.ts'
import { listFromReply } from '../../../contracts/readers.ts'
import { refreshSessionUser } from '../../../features/account/session-refresh.ts'
import { desktopBridge } from '../../../session/bridge.ts'
import { getSessionToken } from '../../../session/session-store.ts'
import { type Action, useAction } from '../../../ui/hooks/use-action.ts'
import { usePolling } from '../../../ui/hooks/use-polling.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { useListedCreation } from '../shared/use-listed-creation.ts'

export type Training = ReturnType<typeof useTraining>

/** What the service keeps of training, what this computer is doing, and the page's one lock. */
export function useTraining() {
  const facet = desktopBridge()?.monitorTraining
  const token = getSessionToken() ?? ''
  const records = useResource('training', loadRecords, { failure: '加载引导训练数据失败' })
  const { quote, customers = [], tasks = [], runs = [] } = records.data ?? {}
  const [taskId, selectTask] = useState('')
  const [runId, selectRun] = useState('')
  const [logins, updateLogins] = useState<EngineLoginSnapshot[]>([])
  const [live, showLive] = useState<TrainingRunState | null>(null)
  const action = useAction([records])
  const create = useListedCreation(records.reload)
  const readRunsAgain = () => {
    records.reload()
    void refreshSessionUser()
  }

  usePolling(
    async (step) => {
      if (!facet) return
      const [engines, status] = await step(() =>
        Promise.all([facet.engines(token), facet.runStatus(token)]),
      )
      if (engines.ok) updateLogins(engines.data)
      if (!status.ok) return
      showLive(status.data)
      if (live?.busy && !status.data?.busy) readRunsAgain()
    },
    // A look from before a start or a stop would undo what that has shown, so it is cut off.
    {
      everyMs: 2500,
      atOnce: true,
      enabled: facet !== undefined && action.running !== 'startRun' && action.running !== 'stopRun',
    },
  )

  return {
    facet,
    token,
    records,
    quote,
    customers,
    tasks,
    runs,
    task: tasks.find(({ id }) => id === taskId) ?? tasks[0],
    run: runs.find(({ id }) => id === runId) ?? runs[0],
    logins,
    live,
    /** A run is being executed on this computer. */
    isRunning: live?.busy === true,
    action,
    create,
    /** After a run, whose turns were paid one by one. */
    readRunsAgain,
    runExclusive: (name: string, work: Action) => void action.run('操作未完成', work, name),
    selectTask,
    selectRun,
    updateLogins,
    showLive,
  }
}

export async function loadTrainingTasks(): Promise<TrainingTask[]> {
  return listFromReply(await ConsoleApi.monitorTrainingTasks()).map(readTrainingTask)
}

async function loadRecords() {
  const [quote, customers, tasks, runs] = await Promise.all([
    ConsoleApi.monitorTrainingQuote(),
    ConsoleApi.monitorTrainingCustomers(),
    loadTrainingTasks(),
    ConsoleApi.monitorTrainingRuns(),
  ])
  return {
    quote: readTrainingQuote(quote),
    customers: listFromReply(customers).map(readTrainingCustomer),
    tasks,
    runs: listFromReply(runs).map(readTrainingRun),
  }
}
