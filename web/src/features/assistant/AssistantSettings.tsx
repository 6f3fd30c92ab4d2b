import { useId } from 'react'
import { Link } from 'react-router'
import { beijingDay } from '../../domain/time/beijing-time.ts'
import { classNames } from '../../ui/class-names.ts'
import { CheckBox } from '../../ui/controls/CheckBox.tsx'
import { Input } from '../../ui/controls/Field.tsx'
import { Icon } from '../../ui/Icon.tsx'
import { Choice } from '../../ui/controls/Radio.tsx'
import { usePublishingQueue } from '../publishing-queue/publishing-queue.tsx'
import { saveReviewRequired, type AssistantChoices } from './use-assistant-settings.ts'

const MODES = [
  { value: 'automatic', name: '自动发布', explanation: '自动填写并提交；遇到异常可手动接管。' },
  {
    value: 'review',
    name: '填写后由我发布',
    explanation: '自动填好图文，由你在平台点击发布。',
  },
] as const

const IMAGE_POLICIES = [
  {
    value: 'require-images',
    name: '保留图文',
    explanation: '按原稿上传正文配图；未完成时提醒补齐。',
  },
  {
    value: 'text-only',
    name: '仅发文字',
    explanation: '省略正文配图；平台必填封面仍需核对。',
  },
] as const

const SLOTS = ['08:00', '12:00', '19:00']

export function AssistantSettings({ choices }: { choices: AssistantChoices }) {
  const { state, busy } = usePublishingQueue()
  const { reviewRequired, mode, imagePolicy } = choices
  const locked = busy || (state?.stopping ?? false)
  return (
    <div className="vyr-assistant-settings">
      <div role="group" aria-label="发布方式">
        <div className="flex flex-wrap justify-between gap-x-3">
          <h3>发布方式</h3>
          <ReviewSwitch choices={choices} locked={locked} />
        </div>
        <Choices
          options={reviewRequired ? MODES.slice(1) : MODES}
          value={mode}
          onChange={choices.setMode}
          disabled={locked}
        />
        <p>
          {reviewRequired
            ? '当前需要你在平台确认后再发布下一篇；取消右上角勾选即可启用自动发布（跨电脑同步）。'
            : '再次登录将沿用本机队列设置；勾选「发布前需要我确认」会同步到账号下的所有电脑。'}
        </p>
      </div>
      <div role="group" aria-label="文章配图">
        <h3>文章配图</h3>
        <Choices
          options={IMAGE_POLICIES}
          value={imagePolicy}
          onChange={choices.setImagePolicy}
          disabled={locked}
        />
        <p>切换配图策略仅影响本机后续领取的任务，已发布的图文保持不变。</p>
      </div>
      {!reviewRequired && state?.canDailySchedule && (
        <DailyLimit choices={choices} locked={locked} message={state.dailyScheduleMessage} />
      )}
    </div>
  )
}

interface ControlProps {
  choices: AssistantChoices
  locked: boolean
}

const SAVE_FAILURE = '未能保存发布确认设置，请稍后重试'
const SAVE_UNKNOWN = '没有收到答复，发布确认设置可能已经保存，请以勾选状态为准'

function ReviewSwitch({ choices, locked }: ControlProps) {
  const { saving } = choices

  const save = (required: boolean) =>
    saving.run(SAVE_FAILURE, async (step) => {
      await saveReviewRequired(step, required)
      choices.applyReview(required)
    })

  return (
    <>
      <CheckBox
        className="dense"
        checked={choices.reviewRequired}
        disabled={locked || saving.busy}
        onChange={(event) => void save(event.target.checked)}
      >
        发布前需要我确认
      </CheckBox>
      {saving.error && (
        <span
          className={classNames('err cap basis-full', saving.message.open && 'text-warning')}
          role="alert"
        >
          <Icon name={saving.message.open ? 'triangle-alert' : 'circle-x'} size={14} />{' '}
          {saving.message.open ? SAVE_UNKNOWN : SAVE_FAILURE}
        </span>
      )}
    </>
  )
}

function DailyLimit({ choices, locked, message }: ControlProps & { message: string }) {
  const { dailySchedule } = choices
  return (
    <div role="group" aria-label="早中晚发布限量">
      <div className="vyr-assistant-slots">
        <h3>早中晚限量</h3>
        {SLOTS.map((time) => (
          <span key={time}>{time}</span>
        ))}
      </div>
      <p>每账号每时段 ≤1 篇 · 每日 ≤3 篇（离线积压顺延等待）</p>
      <CheckBox
        className="dense"
        checked={dailySchedule !== null}
        disabled={locked}
        onChange={(event) => choices.setDaily(event.target.checked)}
      >
        快捷开启早中晚限量
      </CheckBox>
      {dailySchedule && (
        <div className="dense soft flex flex-wrap items-center gap-x-2">
          生效日期（北京）
          <Input
            small
            type="date"
            className="w-36"
            aria-label="限量生效日期"
            min={beijingDay(1)}
            value={dailySchedule.startDate}
            disabled={locked}
            onChange={(event) => choices.setStartDate(event.target.value)}
          />
        </div>
      )}
      <p className="flex gap-3">
        <Link to="/publishing/calendar">排期日历</Link>
        <Link to="/publishing/plans">管理周期选稿</Link>
      </p>
      {message && <p>{message}</p>}
    </div>
  )
}

interface ChoicesProps<Value extends string> {
  options: readonly { value: Value; name: string; explanation: string }[]
  value: Value
  onChange: (value: Value) => void
  disabled: boolean
}

function Choices<Value extends string>(props: ChoicesProps<Value>) {
  const { options, value: chosen, onChange, disabled } = props
  const question = useId()
  return options.map(({ value, name, explanation }) => (
    <Choice
      key={value}
      name={question}
      checked={value === chosen}
      disabled={disabled}
      explanation={explanation}
      onChange={() => onChange(value)}
    >
      {name}
    </Choice>
  ))
}
