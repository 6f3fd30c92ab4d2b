import { Button } from '../../../../ui/controls/Button.tsx'
import { Field, TextArea } from '../../../../ui/controls/Field.tsx'
import { Chip } from '../../../../ui/status/Chip.tsx'
import { ForgetRequest } from '../../../../ui/status/KeptRequestNote.tsx'
import { Note } from '../../../../ui/status/Note.tsx'
import { Choice, PALETTE_OPTIONS, Pills, TEMPLATE_OPTIONS } from '../choice-controls.tsx'
import type { DesignWorkspace } from '../use-design-workspace.ts'
import { ImageChoice, KnowledgeChoice } from './material-choices.tsx'
import { TemplateCards } from './TemplateCards.tsx'
import { useDesignGeneration } from './use-design-generation.ts'
import type { GenerationChoices } from './use-generation-choices.ts'

const PAGE_COUNTS = ['1', '2', '3', '4', '5', '6'].map((value) => ({
  value,
  label: `${value} 个页面`,
}))

interface GenerationCardProps {
  workspace: DesignWorkspace
  choices: GenerationChoices
  onOpenGallery: (style: string) => void
}

export function GenerationCard({ workspace, choices, onOpenGallery }: GenerationCardProps) {
  const generation = useDesignGeneration(workspace, choices)
  const { reply, draft, locked, busy, pending, expanded } = workspace
  const cost = reply.cost ?? '—'
  const sending = busy === 'generate'
  const canFold = draft !== undefined && !pending && !sending && reply.brandReady
  const open = expanded || !canFold
  const lockHint = draft?.contentLayoutLocked ? ' · 已锁定栏目编排自动保留' : ''

  return (
    <section className="vyr-card" aria-busy={workspace.loading}>
      <div className="flex flex-wrap items-center gap-x-6 gap-y-2 px-5 py-3">
        <div className="min-w-0 flex-[1_1_420px]">
          <div className="vyr-actions">
            <h2>{draft ? '使用 AI 重新规划整站结构与文案' : '选择模板并生成 AI 官网草稿'}</h2>
            <Chip icon="sparkles">AI 整站生成</Chip>
            {workspace.isRead && (
              <Chip look="text">
                {reply.publishedDesign ? '已有已发布设计' : '尚未发布 AI 设计'}
              </Chip>
            )}
          </div>
          <p className="soft cap mt-1">
            {draft
              ? `日常换模板、调配色、排栏目顺序请在下方工作台 0 算力调整；仅在需要重写整站模块或增减页面时展开此处（每次 ${cost} 算力${lockHint}）。`
              : '先点「预览模板效果」免费查看真实电脑/手机排版，再基于企业资料一键生成草稿；生成后可 0 算力随时切换模板、配色与栏目顺序。'}
          </p>
        </div>
        <div className="vyr-actions">
          <Button small kind="quiet" onClick={() => onOpenGallery(draft?.style ?? 'academy')}>
            浏览模板库（免费）
          </Button>
          {canFold && (
            <Button small aria-expanded={open} onClick={() => workspace.expandGeneration(!open)}>
              {open ? '收起重新生成面板' : '展开重新生成'}
            </Button>
          )}
        </div>
      </div>
      <div className="grid grid-cols-1 gap-6 border-t border-line p-5" hidden={!open}>
        {pending && !sending && (
          <Note tone="warning" role="status">
            <div className="vyr-actions">
              {generation.isUnknown
                ? '暂未查到原请求。可重试原请求，不会另建一次收费任务。'
                : '正在恢复原生成请求。'}
              <Button small disabled={busy !== undefined} onClick={generation.askAgain}>
                查询结果
              </Button>
              {generation.resend && (
                <Button
                  small
                  disabled={busy !== undefined}
                  onClick={() => void generation.resend?.()}
                >
                  重试原请求
                </Button>
              )}
              {generation.isUnknown && (
                <ForgetRequest
                  place="算力明细"
                  disabled={busy !== undefined}
                  onForget={generation.forget}
                />
              )}
            </div>
          </Note>
        )}
        <TemplateCards choices={choices} locked={locked} onOpenGallery={onOpenGallery} />
        <fieldset className="grid min-w-0 gap-6 wide:grid-cols-2" disabled={locked}>
          <LookAndBrief choices={choices} />
          {workspace.isRead && (
            <>
              <KnowledgeChoice reply={reply} choices={choices} />
              <ImageChoice reply={reply} choices={choices} />
            </>
          )}
        </fieldset>
        <div className="vyr-actions gap-x-4">
          <Button
            kind="primary"
            icon="sparkles"
            busy={sending}
            disabled={workspace.unsettled || !reply.brandReady}
            onClick={() => void generation.start()}
          >
            {sending ? '正在生成设计…' : `生成设计草稿（${cost} 算力）`}
          </Button>
          <p className="muted dense">
            仅生成草稿；失败释放预留，切换模板、调整顺序与发布均不另收费。
          </p>
        </div>
      </div>
    </section>
  )
}

function LookAndBrief({ choices }: { choices: GenerationChoices }) {
  return (
    <>
      <div className="grid content-start gap-3">
        <h3>2. 主题配色（生成后可免费随时切换）</h3>
        <Pills
          label="官网配色方案"
          options={[{ value: 'auto', label: 'AI 自动配' }, ...PALETTE_OPTIONS]}
          value={choices.palette}
          onChange={(palette) => choices.change({ palette })}
        />
        <div className="grid grid-cols-2 gap-3">
          <Choice
            label="模板快选"
            options={[{ value: 'auto', label: 'AI 智能匹配' }, ...TEMPLATE_OPTIONS]}
            value={choices.style}
            onChange={choices.chooseStyle}
          />
          <Choice
            label="页面数量"
            options={PAGE_COUNTS}
            value={String(choices.pageCount)}
            onChange={(count) =>
              choices.change({ pageCount: Number(count), pageCountChosen: true })
            }
          />
        </div>
      </div>
      <Field className="vyr-design-brief" label="3. 建站目标与设计要求（选填）">
        <TextArea
          rows={5}
          maxLength={2000}
          placeholder="例如：突出雅思托福与国际学科分层教学优势，方便手机浏览；资料未提供的内容请留缺。"
          value={choices.brief}
          onChange={(event) => choices.change({ brief: event.target.value })}
        />
      </Field>
    </>
  )
}
