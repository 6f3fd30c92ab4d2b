import { useState } from 'react'
import { Link } from 'react-router'
import type { PlanView, PlanConfig } from '#bridge/publishing-plans.ts'
import { formatBeijingTime, fromBeijingFields } from '../../../domain/time/beijing-time.ts'
import { isSohuDeclaration, SOHU_DECLARATION_LABELS } from '../../../domain/publishing-options.ts'
import { DAY_MS } from '../../../domain/time/durations.ts'
import { CheckBox } from '../../../ui/controls/CheckBox.tsx'
import { Field, Input, Select } from '../../../ui/controls/Field.tsx'
import { Options } from '../../../ui/controls/Options.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { CountField } from '../controls/CountField.tsx'
import { memberLabel, versionOf } from './planning.ts'
import { PlanningDialog, type PlanningProps } from './PlanningDialog.tsx'
import type { Planning } from './use-planning.ts'

const soon = () => new Date(Date.now() + 2 * 60_000).toISOString()
const inAMonth = () => new Date(Date.now() + 30 * DAY_MS).toISOString()

function defaultPlanConfig(groupId = ''): PlanConfig {
  return {
    name: '',
    groupId,
    firstAt: soon(),
    endsAt: inAMonth(),
    everyDays: 1,
    articlesPerRound: 1,
    maxRounds: 30,
    titleContains: '',
    declareAI: false,
    sohuDeclaration: '',
  }
}

export function PlanForm({
  planning,
  snapshot: { groups, source },
  plan,
}: PlanningProps & { plan?: PlanView }) {
  // The library that the user had before them; the host refuses the plan if it is another by now.
  const [sourceReview] = useState(source.available ? source.sourceReview : '')
  const [config, setConfig] = useState(() =>
    plan ? { ...plan.config, firstAt: soon() } : defaultPlanConfig(groups[0]?.id),
  )
  const change = (values: Partial<PlanConfig>) => setConfig({ ...config, ...values })
  const members = groups.find(({ id }) => id === config.groupId)?.members ?? []

  return (
    <PlanningDialog
      planning={planning}
      title={plan ? '编辑周期计划' : '新建周期计划'}
      request={{ action: 'savePlan', ...(plan && versionOf(plan)), sourceReview, config }}
      submitLabel="保存为暂停计划"
    >
      <div className="vyr-form-grid">
        <Field label="计划名称">
          <Input
            required
            data-autofocus
            maxLength={80}
            placeholder="例如：每日品牌动态选稿"
            value={config.name}
            onChange={(event) => change({ name: event.target.value })}
          />
        </Field>
        <Field label="账号分组">
          <Select
            required
            value={config.groupId}
            onChange={(event) => change({ groupId: event.target.value })}
          >
            <option value="">请选择</option>
            {groups.map((group) => (
              <option
                key={group.id}
                value={group.id}
              >{`${group.name}（${group.members.length} 个账号）`}</option>
            ))}
          </Select>
        </Field>
        <InstantField
          label="首次选稿时间（北京时间）"
          value={config.firstAt}
          onChange={(firstAt) => change({ firstAt })}
        />
        <InstantField
          label="截止时间（北京时间）"
          value={config.endsAt}
          onChange={(endsAt) => change({ endsAt })}
        />
        <CountField
          label="每隔多少天"
          max={90}
          value={config.everyDays}
          onChange={(everyDays) => change({ everyDays })}
        />
        <CountField
          label="每轮最多文章数"
          max={10}
          value={config.articlesPerRound}
          onChange={(articlesPerRound) => change({ articlesPerRound })}
        />
        <CountField
          label="最大安排轮数"
          max={365}
          value={config.maxRounds}
          onChange={(maxRounds) => change({ maxRounds })}
        />
        <Field label="标题包含（可选）">
          <Input
            maxLength={80}
            placeholder="留空选择全部新稿"
            value={config.titleContains}
            onChange={(event) => change({ titleContains: event.target.value })}
          />
        </Field>
      </div>
      <CheckBox
        checked={config.declareAI}
        onChange={(event) => change({ declareAI: event.target.checked })}
      >
        统一声明含 AI 生成内容；系统生成文章始终保留 AI 标识
      </CheckBox>
      {members.some(({ platformKey }) => platformKey === 'sohu') && (
        <Field label="搜狐非 AI 原稿的创作声明">
          <Select
            value={config.sohuDeclaration}
            onChange={({ target: { value } }) =>
              change({ sohuDeclaration: isSohuDeclaration(value) ? value : '' })
            }
          >
            <option value="">未指定：保留此类稿件等待处理</option>
            <Options of={SOHU_DECLARATION_LABELS} />
          </Select>
        </Field>
      )}
      <Note>
        <b>{`将保存 ${members.length} 个账号，每轮最多创建 ${members.length * config.articlesPerRound} 个任务（上限100）。`}</b>
        <p>{members.map(memberLabel).join('、')}</p>
        <p className="muted">
          仅选择已确认且本组各账号尚未占用的文章；登录/缺凭证失败核对后可再选，内容失败、取消与进行中记录仍跳过。标题、拍摄日期、地点等不满足平台要求时保留原稿。暂停或删除计划不取消已创建任务。
        </p>
      </Note>
    </PlanningDialog>
  )
}

interface PlanProps {
  planning: Planning
  plan: PlanView
}

export function PlanRescheduleForm({ planning, plan }: PlanProps) {
  const [firstAt, setFirstAt] = useState(soon)
  const [endsAt, setEndsAt] = useState(() =>
    plan.config.endsAt > firstAt ? plan.config.endsAt : inAMonth(),
  )
  return (
    <PlanningDialog
      planning={planning}
      title={`调整“${plan.config.name}”的时间`}
      request={{ action: 'reschedulePendingPlan', ...versionOf(plan), firstAt, endsAt }}
      submitLabel="保存时间并保持暂停"
    >
      <p className="soft">
        上一轮原稿、账号和请求编号会继续保留。保存后仍暂停；由你重新启用时，先核对并恢复上一轮入队请求，后续新稿按下面的时间安排。
      </p>
      <div className="vyr-form-grid">
        <InstantField label="后续新稿首次时间（北京时间）" value={firstAt} onChange={setFirstAt} />
        <InstantField label="新的截止时间（北京时间）" value={endsAt} onChange={setEndsAt} />
      </div>
    </PlanningDialog>
  )
}

export function FailureReviewForm({ planning, plan }: PlanProps) {
  const [confirmed, setConfirmed] = useState(false)
  return (
    <PlanningDialog
      planning={planning}
      title={`核对“${plan.config.name}”的失败任务`}
      request={{
        action: 'enablePlan',
        ...versionOf(plan),
        loginFailureReview: plan.loginFailureReview,
      }}
      isIncomplete={!confirmed}
      submitLabel="确认核对并启用计划"
      cancelLabel="保持暂停"
    >
      <p className="soft">
        请先查看原失败任务，并到账号授权页检查登录或平台限制。确认后继续按周期选择新稿，不补投失败稿件；若同一账号再次连续失败或仍需重新登录，会再次暂停。已创建的任务和待核实请求继续保留。
        <Link to="/platform-accounts">前往账号授权</Link>
      </p>
      <CheckBox checked={confirmed} onChange={(event) => setConfirmed(event.target.checked)}>
        我已核对原失败任务，并检查本组账号授权或平台限制
      </CheckBox>
    </PlanningDialog>
  )
}

/** A minute in Beijing. While the field is half filled in, the value stays as it was. */
function InstantField({
  label,
  value,
  onChange,
}: {
  label: string
  value: string
  onChange: (instant: string) => void
}) {
  return (
    <Field label={label}>
      <Input
        required
        type="datetime-local"
        defaultValue={formatBeijingTime(value).replace(' ', 'T')}
        onChange={(event) => {
          const [day = '', clock] = event.target.value.split('T')
          onChange(fromBeijingFields(day, clock) ?? value)
        }}
      />
    </Field>
  )
}
