import { useState, type Dispatch } from 'react'
import type { ArticleRecord } from '../../../../contracts/content/article.ts'
import { localTime } from '../../../../domain/time/local-time.ts'
import { Button } from '../../../../ui/controls/Button.tsx'
import { Field, Select, TextArea } from '../../../../ui/controls/Field.tsx'
import { Card } from '../../../../ui/layout/Card.tsx'
import { PickList, ToggleAll } from '../../../../ui/lists/PickList.tsx'
import { Chip } from '../../../../ui/status/Chip.tsx'
import { InlineMessage } from '../../../../ui/status/InlineMessage.tsx'
import { isLocked } from '../article-state.ts'
import { SuggestionView } from './SuggestionView.tsx'
import { useArticleOptimization } from './use-article-optimization.ts'

const STATUS_LABELS = { pending: '分析中', succeeded: '候选稿已生成', failed: '分析未完成' }
const KNOWLEDGE_MAX = 20

interface ArticleOptimizationPanelProps {
  /** Another article needs another panel: key it by the article's id. */
  article: ArticleRecord
  /** With each, all but the wish begins anew, also where an answer never came. */
  refreshes?: number
  disabled: boolean
  /** Asks the page to read the article again. */
  onRefresh: () => void
}

/** What the next analysis is asked for. */
interface Wish {
  instructions: string
  ticked: string[]
}

export function ArticleOptimizationPanel(props: ArticleOptimizationPanelProps) {
  const [wish, setWish] = useState<Wish>({ instructions: '', ticked: [] })
  return <Analyses key={props.refreshes} {...props} wish={wish} onWish={setWish} />
}

interface AnalysesProps extends ArticleOptimizationPanelProps {
  wish: Wish
  onWish: Dispatch<Wish>
}

function Analyses({ article, disabled, onRefresh, wish, onWish }: AnalysesProps) {
  const optimization = useArticleOptimization(article, onRefresh)
  const { quote, history, knowledge, selected, attempt, analysing, busy } = optimization
  const { instructions, ticked } = wish
  const setTicked = (ids: string[]) => onWish({ ...wish, ticked: ids })
  const knowledgeIds = ticked.filter((id) => knowledge.some((item) => item.id === id))
  const locked = isLocked(article)
  const cannotWrite = disabled || busy || locked || attempt !== undefined
  const cannotStart = cannotWrite || optimization.outdated || analysing
  const unquoted = optimization.loading ? '正在读取报价…' : '报价读取失败'
  const startLabel = quote ? `开始分析与改写（${quote.expectedCost}算力）` : unquoted

  return (
    <Card
      padded
      title="AI 分析与候选改写"
      description="分析和候选改写合计收取一次算力。预览后应用候选稿，应用不另收费。"
    >
      <div className="grid grid-cols-1 gap-3">
        {quote && (
          <p className="soft">
            本次报价：<b>{`${quote.expectedCost} 算力`}</b>
            ，按本账号内容生成单价计算。失败释放预留算力。
          </p>
        )}
        {locked ? (
          <p className="soft">文章已同步或发布，当前只能查看已有分析结果。</p>
        ) : (
          <fieldset className="grid min-w-0 gap-3" disabled={cannotStart}>
            <Field label="优化要求">
              <TextArea
                aria-label="文章优化要求"
                rows={3}
                maxLength={4000}
                placeholder="例如：先回应用户问题，再说明适用条件；保留已有事实与配图。"
                value={instructions}
                onChange={(event) => onWish({ ...wish, instructions: event.target.value })}
              />
            </Field>
            {knowledge.length > 0 && (
              <details>
                <summary className="dense soft mb-1">选择补充知识（可选，最多20条）</summary>
                <PickList
                  options={knowledge.map(({ id, title }) => ({ id, label: title }))}
                  selected={knowledgeIds}
                  onChange={setTicked}
                  limit={KNOWLEDGE_MAX}
                  texts={{
                    search: '搜索补充知识标题',
                    searchLabel: '搜索补充知识',
                    noMatch: '没有匹配的补充知识',
                    pager: '补充知识分页',
                    unit: '条知识',
                  }}
                  renderTools={() => (
                    <>
                      <ToggleAll
                        group={knowledge.map(({ id }) => id)}
                        selected={knowledgeIds}
                        onChange={setTicked}
                        limit={KNOWLEDGE_MAX}
                      />
                      {knowledgeIds.length >= KNOWLEDGE_MAX && <Chip tone="warning">已达上限</Chip>}
                    </>
                  )}
                />
              </details>
            )}
          </fieldset>
        )}
        <div className="vyr-actions">
          {!locked && (
            <Button
              icon="sparkles"
              busy={analysing}
              disabled={cannotStart || !quote}
              onClick={() => optimization.start(instructions, knowledgeIds)}
            >
              {analysing ? '正在分析…' : startLabel}
            </Button>
          )}
          {attempt && (
            <Button disabled={busy || disabled} onClick={optimization.resume}>
              {attempt.kind === 'apply' ? '恢复应用结果' : '恢复原分析请求'}
            </Button>
          )}
          <Button
            kind="quiet"
            icon="refresh-cw"
            disabled={busy || optimization.loading}
            onClick={optimization.refresh}
          >
            刷新报价与结果
          </Button>
        </div>
        <InlineMessage {...optimization.message} />
        {optimization.outcome && (
          <p role="status" className="soft">
            {optimization.outcome}
          </p>
        )}
        {selected && (
          <>
            <Field label="历史分析" className="max-w-md">
              <Select
                value={selected.id}
                onChange={(event) => optimization.select(event.target.value)}
              >
                {history.map(({ id, createdAt, status, appliedAt, cost }) => (
                  <option
                    key={id}
                    value={id}
                  >{`${localTime(createdAt)} · ${appliedAt ? '已应用' : STATUS_LABELS[status]} · ${cost}算力`}</option>
                ))}
              </Select>
            </Field>
            <SuggestionView
              suggestion={selected}
              articleVersion={article.updatedAt}
              disabled={cannotWrite}
              onApply={() => optimization.apply(selected)}
            />
          </>
        )}
      </div>
    </Card>
  )
}
