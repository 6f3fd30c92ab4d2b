import { useState } from 'react'
import { Link, useNavigate, useParams } from 'react-router'
import { path } from '../../../api/call.ts'
import { ConsoleApi } from '../../../api/index.ts'
import { brandFormValues } from '../../../contracts/brand/brand-profile.ts'
import type { QuestionGenerationResult } from '../../../contracts/brand/question-generation.ts'
import { useCreditCosts } from '../../../features/prices/credit-costs.ts'
import { CreditPriceNotice } from '../../../features/prices/CreditPriceNotice.tsx'
import { Button } from '../../../ui/controls/Button.tsx'
import { TOUCHES_NOTHING, useAction } from '../../../ui/hooks/use-action.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { useKeywords } from '../use-word-lists.ts'
import { BrandPortrait } from './BrandPortrait.tsx'
import { DirectionChoice } from './DirectionChoice.tsx'
import { GeneratedQuestions } from './GeneratedQuestions.tsx'
import { KnowledgePicker } from './KnowledgePicker.tsx'
import { useKeywordGeneration } from './use-keyword-generation.ts'

/** Has the service's model write questions for one keyword, and saves those that the user picks. */
export function KeywordGeneratePage() {
  const { id = '' } = useParams()
  const navigate = useNavigate()
  const keywords = useKeywords()
  const brand = useResource('brand', () => ConsoleApi.brand().then(brandFormValues))
  const knowledge = useResource('knowledge-options', () => ConsoleApi.knowledgeOptions())
  const price = useCreditCosts().keyword
  const generation = useKeywordGeneration(id)
  const { attempt, result, pending } = generation
  const saving = useAction(TOUCHES_NOTHING)
  const [direction, setDirection] = useState(attempt?.request.direction)
  const [knowledgeIds, setKnowledgeIds] = useState(attempt?.request.knowledgeIds ?? [])

  const keyword = keywords.data?.find((record) => record.id === id)?.keyword
  const detailPage = path`/brand-keywords/${id}`
  const busy = generation.busy || saving.busy
  const failed = [keywords, brand, knowledge].find(({ error }) => error)
  const isReady = direction && keyword && !brand.loading && !knowledge.loading

  const choose = (nextDirection: typeof direction, nextKnowledge: string[]) => {
    generation.clear()
    saving.dismiss()
    setDirection(nextDirection)
    setKnowledgeIds(nextKnowledge)
  }
  const generate = () => {
    saving.dismiss()
    const { brandName } = brandFormValues(brand.data)
    void generation.generate({ keyword, brandName, direction, knowledgeIds }, price)
  }
  const save = ({ items, requestId }: QuestionGenerationResult, questions: string[]) =>
    saving.run('保存提问词失败', async (step) => {
      await step(() => ConsoleApi.addQuestions([id], questions, items[0]?.direction, requestId))
      generation.clear()
      void navigate(detailPage)
    })

  return (
    <>
      <PageHeader
        topic={
          <nav aria-label="当前位置">
            <Link to="/brand-keywords">行业关键词</Link> /{' '}
            <Link to={detailPage}>{keyword ?? '关键词'}</Link> / 生成提问词
          </nav>
        }
        title="生成提问词"
        description={keywords.loading ? '正在加载关键词信息…' : keywords.data && subtitle(keyword)}
      />
      <InlineMessage text={failed?.error ?? ''} ok={false} onReadAgain={failed?.reload} />
      <div className="vyr-cols">
        <div className="grid grid-cols-1 gap-4 wide:col-span-8">
          <fieldset className="grid min-w-0 grid-cols-1 gap-4" disabled={busy || pending}>
            <DirectionChoice value={direction} onChange={(next) => choose(next, [])} />
            {knowledge.data && knowledge.data.length > 0 && (
              <KnowledgePicker
                options={knowledge.data}
                selected={knowledgeIds}
                onChange={(ids) => choose(direction, ids)}
              />
            )}
          </fieldset>
          <div className="vyr-actions">
            <Button
              kind={result ? 'secondary' : 'primary'}
              icon="sparkles"
              busy={generation.busy}
              disabled={busy || !isReady}
              onClick={generate}
            >
              {generateLabel(generation)}
              {pending ? '（不重复收费）' : `（${price}算力）`}
            </Button>
            <Button disabled={generation.busy} onClick={() => void navigate(detailPage)}>
              取消
            </Button>
            <span className="cap muted">
              {attempt
                ? '生成结果会保留，刷新后可恢复；确认内容后保存到提问词列表。'
                : '请保持在当前页面，切换页面将无法查看新生成的提问词'}
            </span>
          </div>
          <CreditPriceNotice className="cap" />
          <InlineMessage {...generation.message} />
          {result && (
            <GeneratedQuestions
              key={result.requestId}
              result={result}
              saving={saving.busy}
              message={saving.message}
              onSave={(questions) => void save(result, questions)}
            />
          )}
        </div>
        <BrandPortrait profile={brand} locked={generation.busy} />
      </div>
    </>
  )
}

function subtitle(keyword: string | undefined): string {
  return keyword
    ? `为「${keyword}」按方向生成提问词`
    : '未找到对应关键词，请返回行业关键词列表重新进入'
}

function generateLabel({ busy, pending, result }: ReturnType<typeof useKeywordGeneration>): string {
  if (busy) return '生成中…'
  if (pending) return '恢复生成结果'
  return result ? '再次生成' : '开始生成'
}
