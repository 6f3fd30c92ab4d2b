import type { OptimizationState } from '../../../../contracts/content/optimization.ts'
import { localTime } from '../../../../domain/time/local-time.ts'
import { ArticlePreviewFrame } from '../../../../features/previews/ArticlePreviewFrame.tsx'
import { Button } from '../../../../ui/controls/Button.tsx'
import { Chip } from '../../../../ui/status/Chip.tsx'
import { InlineMessage } from '../../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../../ui/status/Note.tsx'

const CATEGORY_LABELS = {
  clarity: '表达',
  structure: '结构',
  repetition: '重复',
  evidence: '事实依据',
  coverage: '问题覆盖',
}

interface SuggestionViewProps {
  suggestion: OptimizationState
  articleVersion: string
  disabled: boolean
  onApply: () => void
}

/** One analysis: its findings, and its candidate beside the text that it was made from. */
export function SuggestionView({
  suggestion,
  articleVersion,
  disabled,
  onApply,
}: SuggestionViewProps) {
  if (suggestion.status !== 'succeeded') {
    return suggestion.status === 'pending' ? (
      <Note>{`正在生成分析与候选稿，预留 ${suggestion.reserved} 算力。关闭页面后可恢复结果。`}</Note>
    ) : (
      <Note
        tone="danger"
        role="alert"
      >{`${suggestion.error} 本次消费 ${suggestion.cost} 算力。`}</Note>
    )
  }
  const { summary, findings, original, candidate } = suggestion.result
  const isOfOtherVersion = suggestion.request.expectedUpdatedAt !== articleVersion

  return (
    <>
      <p className="vyr-reading">{summary}</p>
      {findings.length === 0 && (
        <p className="soft">本次没有提出具体问题，仍可对照候选稿检查表达变化。</p>
      )}
      <div className="grid gap-3 md:grid-cols-2">
        {findings.map((finding) => (
          <div
            key={JSON.stringify(finding)}
            className="vyr-evidence dense grid content-start justify-items-start gap-1.5 wrap-anywhere"
          >
            <Chip tone={finding.severity === 'important' ? 'warning' : undefined}>
              {CATEGORY_LABELS[finding.category]}
            </Chip>
            <p className="muted">{`“${finding.quote}”`}</p>
            <p>{finding.reason}</p>
            <b>{`建议：${finding.suggestion}`}</b>
          </div>
        ))}
      </div>
      <div className="grid gap-3 md:grid-cols-2">
        <Version heading="分析时的原文" frameTitle="优化前原文" content={original.content} />
        <Version heading="候选稿" frameTitle="优化候选稿" content={candidate.content} />
      </div>
      <p className="cap muted">
        应用前请核对小标题、列表、表格与配图位置是否仍穿插在对应段落附近；正文链接应保留在段落内，而不是仅出现在文末清单。
      </p>
      {suggestion.appliedAt ? (
        <InlineMessage ok text={`候选稿已应用 · ${localTime(suggestion.appliedAt)}`} />
      ) : (
        <>
          {isOfOtherVersion && (
            <Note tone="warning">原文已变化，此候选稿不能直接覆盖，请基于最新文章重新分析。</Note>
          )}
          <Button
            kind="primary"
            className="justify-self-start"
            disabled={disabled || isOfOtherVersion}
            onClick={onApply}
          >
            应用预览中的候选稿（不另扣费）
          </Button>
        </>
      )}
    </>
  )
}

function Version({ heading, ...frame }: { heading: string; frameTitle: string; content: string }) {
  return (
    <div className="grid min-w-0 gap-1.5">
      <h3 className="dense soft">{heading}</h3>
      <ArticlePreviewFrame
        compact
        {...frame}
        className="h-105 w-full rounded-lg border border-line"
      />
    </div>
  )
}
