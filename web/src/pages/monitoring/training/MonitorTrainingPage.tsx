import { useState } from 'react'
import { Link, Navigate } from 'react-router'
import type { TrainingQuote, TrainingTask } from '../../../contracts/monitoring/training.ts'
import { getSessionUser } from '../../../session/session-store.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { TaskComposer } from './composer/TaskComposer.tsx'
import { TrainingEngines } from './TrainingEngines.tsx'
import { TrainingHistory } from './TrainingHistory.tsx'
import { TrainingRunner } from './TrainingRunner.tsx'
import { TrainingTaskList } from './TrainingTaskList.tsx'
import { useTraining } from './use-training.ts'

const ROLE_NAMES: Record<string, string> = { agent: '代理商', partner: '合伙人' }

/** Guided dialogues with the AI engines, until they admit what is true of a brand. */
export function MonitorTrainingPage() {
  const roleName = ROLE_NAMES[getSessionUser()?.role ?? '']
  return roleName ? <TrainingView roleName={roleName} /> : <Navigate to="/" replace />
}

function TrainingView({ roleName }: { roleName: string }) {
  const training = useTraining()
  const { facet, records, quote, action } = training
  /** Every opening has a composer of its own. */
  const [composer, setComposer] = useState<{ opening: number; task?: TrainingTask }>()
  const compose = (task?: TrainingTask) =>
    setComposer({ opening: (composer?.opening ?? 0) + 1, task })
  const lacksModel = quote?.modelConfigured === false

  return (
    <>
      <PageHeader
        title={
          <>
            AI 引导训练 <Chip className="ml-1 align-middle">{roleName}专属</Chip>
          </>
        }
        description="面向代理商与合伙人账号的多轮连续对话引导：在真实 AI 引擎同一对话窗口中连续提问并结合企业事实追问引导，强化品牌认知（不对普通客户开放）。"
        actions={
          <>
            <Button
              icon="refresh-cw"
              disabled={records.reading || action.busy}
              onClick={records.reload}
            >
              刷新
            </Button>
            <Button icon="plus" disabled={action.busy || action.locked} onClick={() => compose()}>
              新建引导训练任务
            </Button>
          </>
        }
      />
      <Note tone={lacksModel ? 'warning' : 'neutral'}>
        <b>模型与结算说明：</b>
        {trainingQuoteText(quote)} {lacksModel && <Link to="/settings">前往配置大模型</Link>}
      </Note>
      <InlineMessage
        ok={false}
        text={records.data ? records.error : ''}
        onReadAgain={records.reload}
      />
      {facet ? (
        <TrainingEngines training={training} facet={facet} roleName={roleName} />
      ) : (
        <Note>
          当前为网页端视图：可在下方新建/管理引导任务、关联客户资料并查看云端多轮对话记录；使用当前账号登录桌面客户端即可驱动
          5 大 AI 引擎执行。
        </Note>
      )}
      {composer && (
        <TaskComposer
          key={composer.opening}
          training={training}
          task={composer.task}
          onClose={() => setComposer(undefined)}
        />
      )}
      {records.data ? (
        <div className="vyr-split">
          <TrainingTaskList training={training} onEdit={compose} />
          <div className="grid grid-cols-1 gap-4">
            <TrainingRunner training={training} />
            <TrainingHistory training={training} />
          </div>
        </div>
      ) : (
        <>
          <Card>
            {records.loading && <ListSkeleton />}
            {records.error && <LoadFailure text={records.error} onRetry={records.reload} />}
          </Card>
          {/* What this computer is doing it knows without the service. */}
          {training.live && <TrainingHistory training={training} />}
        </>
      )}
      <InlineMessage {...action.message} onDismiss={action.dismiss} />
    </>
  )
}

function trainingQuoteText(quote: TrainingQuote | undefined): string {
  if (!quote) return '正在读取模型与计费状态…'
  if (quote.delegated)
    return '当前为免密代登录会话：仅可配置任务和查看历史记录，不能在本机发起引导训练。'
  const model = quote.modelConfigured ? '大模型已就绪' : '尚未配置可用大模型（请先到系统设置配置）'
  const charging = quote.chargesCredit
    ? `当前按代理商模型计费：AI 裁判验收与动态追问 ${quote.unitCost} 算力/次（目标拆解同价），预设话术剧本 0 算力`
    : '当前使用自有模型密钥：AI 裁判验收、动态追问与目标拆解均免扣算力（0 算力）'
  return `${model} · ${charging}`
}
