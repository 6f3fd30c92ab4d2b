import type { MonitorResultRow } from '../../../contracts/monitoring/monitor-records.ts'
import { Button, IconButton } from '../../../ui/controls/Button.tsx'
import { SentimentBadge } from '../shared/evidence/marks.tsx'
import { MonitorProcessView } from '../shared/evidence/MonitorProcessView.tsx'
import { BrandHighlight } from '../shared/report/BrandHighlight.tsx'
import type { RunGroup } from '../shared/report/report-rows.ts'
import { ReportAnswer } from '../shared/report/ReportAnswer.tsx'
import { RunGroupToggle } from '../shared/report/RunGroupToggle.tsx'

export type RowsDialog = 'delete' | 'competitors' | 'citations'

interface ResultGroupCardProps {
  group: RunGroup
  brandName: string
  expanded: boolean
  /** The rows may be out of date. */
  locked: boolean
  onToggle: () => void
  onOpen: (dialog: RowsDialog, rows: MonitorResultRow[]) => void
}

/** One asking of a question, which unfolds into the engines' answers. */
export function ResultGroupCard({
  group,
  brandName,
  expanded,
  locked,
  onToggle,
  onOpen,
}: ResultGroupCardProps) {
  const { rows } = group
  return (
    <li className="border-b border-line">
      <div className="flex items-center gap-1 pr-4 hover:bg-hover">
        <RunGroupToggle group={group} expanded={expanded} onToggle={onToggle} />
        <Button
          small
          kind="quiet"
          icon="link-2"
          title="引用源链接"
          aria-label="查看本次引用源"
          onClick={() => onOpen('citations', rows)}
        >
          {rows.reduce((total, { citations }) => total + citations.length, 0)}
        </Button>
        <IconButton
          icon="trash-2"
          label="删除本次执行结果"
          disabled={locked}
          onClick={() => onOpen('delete', rows)}
        />
      </div>
      {expanded && (
        <div className="grid grid-cols-1 gap-3 px-5 pt-1 pb-4">
          {rows.map((row) => (
            <ReportAnswer
              key={row.id}
              row={row}
              brandName={brandName}
              folds={<MonitorProcessView process={row.process} />}
            >
              <div className="vyr-actions">
                <Button small icon="users" onClick={() => onOpen('competitors', [row])}>
                  {row.brandMentions.filter(({ isOwn }) => !isOwn).length} 个竞品
                </Button>
                <Button small icon="link-2" onClick={() => onOpen('citations', [row])}>
                  {row.citations.length} 个来源
                </Button>
              </div>
              <OwnMentions row={row} />
            </ReportAnswer>
          ))}
        </div>
      )}
    </li>
  )
}

function OwnMentions({ row }: { row: MonitorResultRow }) {
  const mentions = row.brandMentions.filter(({ isOwn }) => isOwn)
  if (mentions.length === 0) return null
  return (
    <div className="dense grid gap-1">
      <h3 className="cap muted">自有品牌提及</h3>
      {mentions.map(({ brandName, sentiment, snippet }, index) => (
        <p key={index} className="vyr-actions">
          <SentimentBadge sentiment={sentiment} />
          <b>{brandName}</b>
          <BrandHighlight text={snippet} brand={brandName} />
        </p>
      ))}
    </div>
  )
}
