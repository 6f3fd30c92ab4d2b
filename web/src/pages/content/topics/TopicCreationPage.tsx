import { useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react'
import { Link } from 'react-router'
import { ConsoleApi } from '../../../api/index.ts'
import { parseKeywordList, parseQuestionList } from '../../../contracts/brand/keywords.ts'
import { asObject, ensure, textOr } from '../../../contracts/readers.ts'
import { useCreditCosts } from '../../../features/prices/credit-costs.ts'
import { CreditPriceNotice } from '../../../features/prices/CreditPriceNotice.tsx'
import { Button } from '../../../ui/controls/Button.tsx'
import type { Step } from '../../../session/session-scope.ts'
import { Field, Input } from '../../../ui/controls/Field.tsx'
import { TOUCHES_NOTHING, useAction } from '../../../ui/hooks/use-action.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { BackLink } from '../../../ui/layout/BackLink.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { ForWebUser } from '../ForWebUser.tsx'
import { datedPlanName } from '../generation/generation-draft.ts'
import { GenerationCostHint, PlatformStyleSelect } from '../generation/GenerationFields.tsx'
import { topicBatch, TOPICS_STOPPED, type TopicSettings } from './topic-batch.ts'
import { KeywordChoice, TopicChoice, TopicReceipts } from './TopicLists.tsx'

export function TopicCreationPage() {
  return (
    <ForWebUser refusal="请使用网页用户账号进行选题创作">
      <TopicCreation />
    </ForWebUser>
  )
}

function TopicCreation() {
  const choices = useResource('topic-choices', loadChoices)
  const unitCost = useCreditCosts().generation
  const action = useAction(TOUCHES_NOTHING)
  const [batch] = useState(topicBatch)
  const receipts = useSyncExternalStore(batch.onReceipts, () => batch.receipts)
  // Who comes back finds the batch as it stands, with ticks where there is no article yet.
  const [keywordIds, setKeywordIds] = useState(() => [
    ...new Set(batch.topics.map(({ keywordId }) => keywordId)),
  ])
  const [ticked, setTicked] = useState(() => batch.unwritten)
  const [settings, setSettings] = useState<TopicSettings>({
    brandName: '',
    prefix: datedPlanName('选题创作'),
    platformStyle: '',
  })
  const change = (fields: Partial<TopicSettings>) => setSettings({ ...settings, ...fields })
  const { keywords = [], questions = [], ownBrand = '' } = choices.data ?? {}
  const offered = questions.filter(({ keywordId }) => keywordIds.includes(keywordId))
  const topics = offered.filter(({ id }) => ticked.includes(id))

  const follow = async (step: Step) => {
    const [end] = await step(() => Promise.allSettled([batch.end]))
    const written = batch.receipts.filter(({ state }) => state.completed > 0)
    const summary = `选题批量生文完成：成功 ${written.length} / ${batch.receipts.length} 条（按现有快速生成计费，每次 1 篇）`
    // The next press must not pay for a topic again that has been written.
    setTicked(batch.unwritten)
    if (end.status === 'rejected') throw end.reason
    ensure(written.length > 0, summary)
    return summary
  }
  const followRunning = useEffectEvent(() => {
    if (batch.end) void action.run(TOPICS_STOPPED, follow)
  })
  useEffect(() => followRunning(), [])

  const dismiss = () => {
    batch.markSeen()
    action.dismiss()
  }

  const start = () =>
    void action.run(TOPICS_STOPPED, async (step) => {
      const brandName = settings.brandName.trim() || ownBrand
      ensure(brandName !== '', '请填写品牌名（可从品牌设置自动带入）')
      ensure(topics.length > 0, '请先勾选选题（提问词）')
      batch.start({ topics, settings: { ...settings, brandName }, unitCost })
      return follow(step)
    })

  return (
    <>
      <PageHeader
        topic={<BackLink to="/generation">返回内容生成</BackLink>}
        title="AI 选题创作"
        description="从词库勾选关键词，将关联提问词作为选题，勾选后按快速生成逐条成文。"
        actions={
          <Link className="vyr-btn-secondary" to="/generation/articles">
            文章列表
          </Link>
        }
      />
      <CreditPriceNotice className="cap" />
      <InlineMessage {...action.message} onDismiss={dismiss} />
      <fieldset className="grid min-w-0 gap-4" disabled={action.busy}>
        <Card title="1. 选择词库关键词">
          {choices.loading && <ListSkeleton count={1} label="正在读取词库…" />}
          {choices.error && <LoadFailure text={choices.error} onRetry={choices.reload} />}
          {choices.data && (
            <KeywordChoice
              keywords={keywords}
              chosen={keywordIds}
              onChange={(ids) => {
                setKeywordIds(ids)
                setTicked([])
              }}
            />
          )}
        </Card>
        <Card padded title="2. 勾选选题（提问词）">
          {choices.data && (
            <TopicChoice
              keywordIds={keywordIds}
              topics={offered}
              selected={topics.map(({ id }) => id)}
              written={batch.written}
              onChange={setTicked}
            />
          )}
        </Card>
        <Card padded title="3. 生成设置">
          <div className="grid gap-3 sm:grid-cols-3">
            <Field label="品牌名">
              <Input
                maxLength={200}
                placeholder={ownBrand || '填写品牌名'}
                value={settings.brandName}
                onChange={(event) => change({ brandName: event.target.value })}
              />
            </Field>
            <Field label="任务名前缀">
              <Input
                maxLength={160}
                value={settings.prefix}
                onChange={(event) => change({ prefix: event.target.value })}
              />
            </Field>
            <PlatformStyleSelect
              value={settings.platformStyle}
              onChange={(platformStyle) => change({ platformStyle })}
            />
          </div>
          <div className="vyr-actions mt-4 border-t border-line pt-4">
            <p className="cap muted min-w-48 flex-1">
              {`将按选题逐条调用「快速生成」（每条 1 篇），需等待上一条完成后再开下一条，避免生文互斥冲突。预计消耗 ${topics.length * unitCost} 算力。`}
            </p>
            <Button
              kind="primary"
              icon="sparkles"
              busy={action.busy}
              disabled={topics.length === 0}
              onClick={start}
            >
              {action.busy ? '正在按选题生文…' : '按选题批量生文'}
              {!action.busy && <GenerationCostHint count={topics.length} />}
            </Button>
          </div>
        </Card>
      </fieldset>
      {receipts.length > 0 && <TopicReceipts receipts={receipts} />}
    </>
  )
}

async function loadChoices() {
  const [keywords, questions, profile] = await Promise.all([
    ConsoleApi.keywords().then(parseKeywordList),
    ConsoleApi.questions().then(parseQuestionList),
    // It only fills in a field that the user can fill as well.
    ConsoleApi.brand().catch(() => undefined),
  ])
  return { keywords, questions, ownBrand: textOr(asObject(profile).brandName, '').trim() }
}
