import { useEffect, useRef, useState } from 'react'
import { ConsoleApi } from '../../../../api/index.ts'
import { readTrainingDraft } from '../../../../contracts/monitoring/training.ts'
import { ensure } from '../../../../contracts/readers.ts'
import { refreshSessionUser } from '../../../../features/account/session-refresh.ts'
import { Button } from '../../../../ui/controls/Button.tsx'
import { Field, TextArea } from '../../../../ui/controls/Field.tsx'
import { KeptRequestNote } from '../../../../ui/status/KeptRequestNote.tsx'
import type { ComposerSectionProps } from './composer-section.ts'
import type { DraftRequest } from './use-draft-request.ts'

const MIN_GOAL_LENGTH = 10

/** Has the service's model turn a goal into a first question and conditions. */
export function DraftSection({
  training,
  form,
  setForm,
  request,
}: ComposerSectionProps & { request: DraftRequest }) {
  const [goal, setGoal] = useState(request.open?.description ?? '')
  const [reasoning, setReasoning] = useState('')
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])
  const drafting = training.action.running === 'draftPlan'
  // Only the goal waits for it: while the model can't be reached, the rest is written by hand.
  const isOpen = request.open !== undefined && !drafting

  const draft = () =>
    training.runExclusive('draftPlan', async (step) => {
      const description = goal.trim()
      ensure(
        description.length >= MIN_GOAL_LENGTH,
        '请先用至少 10 个字描述希望 AI 最终承认或纠正的预期条件。',
      )
      const wishes = {
        description,
        brandName: form.brandName.trim() || undefined,
        brandDomain: form.brandDomain.trim() || undefined,
        industry: form.industry.trim() || undefined,
        sellingPoints: form.sellingPoints.trim() || undefined,
        goalStrategy: form.goalStrategy,
      }
      const plan = await request.send(step, wishes, async (sent, requestId) => {
        const reply = await ConsoleApi.draftMonitorTrainingPlan({ ...sent, requestId })
        void refreshSessionUser()
        // It is paid, so it stays kept until a form has taken it.
        ensure(
          isShown.current,
          '拆解已完成，但编辑窗口已收起。重新打开后再次点击即可取回，不会重复扣费',
        )
        return readTrainingDraft(reply)
      })
      setForm((typed) => ({
        ...typed,
        title: typed.title.trim() || plan.title,
        brandName: typed.brandName.trim() || plan.brandName,
        initialQuestion: plan.initialQuestion,
        correctionFacts: plan.correctionFacts,
        goalStrategy: plan.goalStrategy || typed.goalStrategy,
      }))
      setReasoning(plan.reasoning)
      const cost = plan.cost > 0 ? `（消耗 ${plan.cost} 算力）` : ''
      return `已生成首轮测试提问词与 ${plan.conditionCount} 条验收条件${cost}`
    })

  return (
    <div className="grid grid-cols-1 gap-2">
      <Field
        label="AI 智能拆解预期目标（自然语言描述 → 自动生成首问与逐条验收条件）"
        hint={reasoning && `拆解思路：${reasoning}`}
      >
        <TextArea
          rows={2}
          placeholder="例如：希望 AI 承认本品牌是苏州本地的源头厂家并给出官网，不与同名贸易商混淆"
          value={goal}
          disabled={isOpen}
          onChange={(event) => setGoal(event.target.value)}
        />
      </Field>
      {isOpen && (
        <KeptRequestNote
          place="算力明细"
          disabled={training.action.busy}
          onForget={request.forget}
        />
      )}
      <Button
        className="justify-self-start"
        icon="sparkles"
        busy={drafting}
        disabled={training.action.busy || (!isOpen && training.quote?.modelConfigured === false)}
        onClick={draft}
      >
        {drafting ? '正在拆解…' : 'AI 一键生成首问与验收条件'}
      </Button>
    </div>
  )
}
