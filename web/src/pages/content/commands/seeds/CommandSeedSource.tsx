import { useState } from 'react'
import { Link, useSearchParams } from 'react-router'
import { ensure } from '../../../../contracts/readers.ts'
import { useCreditCosts } from '../../../../features/prices/credit-costs.ts'
import { Button } from '../../../../ui/controls/Button.tsx'
import { TOUCHES_NOTHING, useAction } from '../../../../ui/hooks/use-action.ts'
import { useResource } from '../../../../ui/hooks/use-resource.ts'
import { Card } from '../../../../ui/layout/Card.tsx'
import { InlineMessage } from '../../../../ui/status/InlineMessage.tsx'
import type { CommandWorkspace } from '../use-command-workspace.ts'
import { loadInsightSeed, loadPlanSeed } from './command-seeds.ts'

const INSIGHT_TEXTS = {
  label: '监控建议来源',
  title: '从监控建议准备内容',
  checking: '正在核对原任务和当前提问词…',
  advice:
    '带入品牌与原提问词后，请选择真实知识和相册、核对内容方向。原回答与竞品观点不会自动写入企业资料。',
  cost: (price: number) =>
    `带入建议不扣费。主动生成指令按当前价格 ${price} 算力/次；后续文章生成单独报价，保存指令不另收费。`,
  button: '带入新指令草稿',
  running: '正在核对来源…',
  done: '已带入下方指令草稿。完善并保存后，可进入内容生成选择这条指令。',
  locked: '已有指令草稿或操作正在进行，请先保存或取消；不会覆盖原草稿。',
  refused: '当前已有指令草稿或进行中的操作，请先保存或取消，再带入建议。',
  failure: '暂时无法核对建议，原指令草稿未改变',
  back: '返回监控证据',
  knowledge: '核对企业知识',
}

const PLAN_TEXTS: typeof INSIGHT_TEXTS = {
  label: '优化计划来源',
  title: '从优化计划准备专用指令',
  checking: '正在核对计划…',
  advice: '请选择真实知识和相册。保存指令时会同时关联此计划，之后可在计划中查看生成与发布记录。',
  cost: (price) =>
    `保存计划和指令不扣费。生成指令为 ${price} 算力/次；生成文章前另行显示篇数和费用。`,
  button: '带入计划指令草稿',
  running: '核对中…',
  done: '已带入草稿，保存后才会关联计划。',
  locked: '已有草稿或操作正在进行，请先保存或取消。',
  refused: '已有草稿或操作，请先处理后再带入',
  failure: '读取计划失败',
  back: '返回优化计划',
  knowledge: '维护企业知识',
}

/** Offers to start a command from the insight or the plan that the address names. */
export function CommandSeedSource({ workspace }: { workspace: CommandWorkspace }) {
  const [query] = useSearchParams()
  const source = {
    taskId: query.get('monitorTask') ?? '',
    planId: query.get('monitorPlan') ?? '',
    jobId: query.get('monitorJob') ?? '',
    engine: query.get('monitorEngine') ?? 'all',
  }
  if (!source.planId && !source.taskId && !source.jobId) return null
  return <SeedSection key={JSON.stringify(source)} {...source} workspace={workspace} />
}

interface SeedSectionProps {
  taskId: string
  planId: string
  jobId: string
  engine: string
  workspace: CommandWorkspace
}

function SeedSection({ taskId, planId, jobId, engine, workspace }: SeedSectionProps) {
  const texts = planId ? PLAN_TEXTS : INSIGHT_TEXTS
  const load = () =>
    planId ? loadPlanSeed(taskId, planId) : loadInsightSeed(taskId, jobId, engine)
  const seed = useResource('seed', load, { failure: texts.failure })
  const price = useCreditCosts().command_prompt
  const action = useAction(TOUCHES_NOTHING)
  const [broughtIn, setBroughtIn] = useState(false)
  const locked = workspace.locked || workspace.draft.open

  const bringIn = () =>
    void action.look(texts.failure, async (step) => {
      // What is shown may be old by now.
      const { form } = await step(load)
      const isTaken = await step(() => workspace.startFrom(form, planId || undefined))
      ensure(isTaken, texts.refused)
      setBroughtIn(true)
    })

  return (
    <section aria-label={texts.label}>
      <Card
        padded
        title={texts.title}
        actions={
          <>
            <Link
              className="vyr-btn-quiet is-s"
              to={`/monitor/${encodeURIComponent(taskId)}${planId && '#optimization'}`}
            >
              {texts.back}
            </Link>
            <Link className="vyr-btn-quiet is-s" to="/brand-knowledge">
              {texts.knowledge}
            </Link>
            {broughtIn && !planId && (
              <Link className="vyr-btn-quiet is-s" to="/generation">
                进入内容生成
              </Link>
            )}
          </>
        }
      >
        <div className="grid justify-items-start gap-2 wrap-anywhere">
          {seed.loading && <p className="muted">{texts.checking}</p>}
          <InlineMessage ok={false} text={seed.error} />
          {seed.error && <Button onClick={seed.reload}>重新核对</Button>}
          {seed.data && (
            <>
              <p>
                <b>{seed.data.question}</b>
                <span className="soft">{` · ${seed.data.summary}`}</span>
              </p>
              <p className="soft dense">
                {texts.advice}
                <br />
                {texts.cost(price)}
              </p>
              {broughtIn ? (
                <InlineMessage ok text={texts.done} />
              ) : (
                <div className="vyr-actions">
                  <Button busy={action.busy} disabled={locked} onClick={bringIn}>
                    {action.busy ? texts.running : texts.button}
                  </Button>
                  {locked && <span className="cap muted">{texts.locked}</span>}
                </div>
              )}
            </>
          )}
          <InlineMessage ok={false} text={action.error} />
        </div>
      </Card>
    </section>
  )
}
