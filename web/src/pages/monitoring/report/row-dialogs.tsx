import type { ReactNode } from 'react'
import type { MonitorResultRow } from '../../../contracts/monitoring/monitor-records.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import { engineLabel } from '../../../domain/monitor-engines.ts'
import { Button, IconButton } from '../../../ui/controls/Button.tsx'
import { ModalDialog } from '../../../ui/dialogs/ModalDialog.tsx'
import {
  CITATION_ATTRIBUTION_NOTICE,
  CitationAttribution,
  OwnArticleBadge,
} from '../shared/evidence/citation-attribution.tsx'
import { OutsideLink, OwnershipLabel, SentimentBadge } from '../shared/evidence/marks.tsx'
import { BrandHighlight } from '../shared/report/BrandHighlight.tsx'
import { groupCitationsByUrl } from './citation-groups.ts'

interface RowsDialogProps {
  rows: readonly MonitorResultRow[]
  /** The page's message, which the dialog would cover. */
  message: ReactNode
  busy: boolean
  onClose: () => void
}

export function DeleteDialog({
  rows,
  message,
  locked,
  onConfirm,
  ...frame
}: RowsDialogProps & { locked: boolean; onConfirm: () => void }) {
  return (
    <ModalDialog title="确认操作" width={420} closeLabel="关闭弹窗" {...frame}>
      {message}
      <p className="vyr-feedback-message">确定删除提问词「{rows[0]?.question}」本次执行结果？</p>
      <div className="vyr-feedback-actions">
        <Button data-autofocus disabled={frame.busy} onClick={frame.onClose}>
          取消
        </Button>
        <Button kind="danger" busy={frame.busy} disabled={locked} onClick={onConfirm}>
          {frame.busy ? '删除中…' : '确定'}
        </Button>
      </div>
    </ModalDialog>
  )
}

export function CompetitorsDialog({ rows, message, ...frame }: RowsDialogProps) {
  const mentions = rows.flatMap(({ engine, brandMentions }) =>
    brandMentions.filter(({ isOwn }) => !isOwn).map((mention) => ({ ...mention, engine })),
  )
  return (
    <ModalDialog title="竞品提及" width={560} closeLabel="关闭弹窗" {...frame}>
      {message}
      {mentions.length === 0 && <p className="muted">未检测到竞品提及</p>}
      <ul className="divide-y divide-line">
        {mentions.map(({ brandName, sentiment, engine, snippet }, index) => (
          <li key={index} className="py-2.5">
            <div className="vyr-actions">
              <b className="wrap-anywhere">{brandName}</b>
              <SentimentBadge sentiment={sentiment} />
              <span className="cap muted ml-auto">{engineLabel(engine)}</span>
            </div>
            <p className="dense soft mt-1">
              <BrandHighlight text={snippet} brand={brandName} />
            </p>
          </li>
        ))}
      </ul>
    </ModalDialog>
  )
}

interface CitationsDialogProps extends RowsDialogProps {
  locked: boolean
  onDelete: (citationId: string) => void
}

export function CitationsDialog({
  rows,
  message,
  locked,
  onDelete,
  ...frame
}: CitationsDialogProps) {
  const groups = groupCitationsByUrl(rows)
  return (
    <ModalDialog title="引用源明细" width={560} closeLabel="关闭弹窗" {...frame}>
      {message}
      {groups.length === 0 && <p className="muted">未检测到引用源链接</p>}
      <ul className="divide-y divide-line">
        {groups.map(({ title, url, ownership, items }) => (
          <li key={url} className="grid gap-0.5 py-2.5">
            <p>
              <OutsideLink url={url}>{title || url}</OutsideLink>
            </p>
            <div className="vyr-actions dense">
              <OwnershipLabel ownership={ownership} />
              <span className="soft">{items.length} 次引用</span>
              {items.some(({ row, index }) => row.citationAttribution[index]) && (
                <OwnArticleBadge />
              )}
            </div>
            <p className="cap muted wrap-anywhere">{url}</p>
            <details className="dense soft">
              <summary>引用源明细</summary>
              {items.map(({ row, index }) => {
                const id = row.citationIds[index]
                return (
                  <div key={`${row.id} ${index}`} className="vyr-actions min-h-7 pl-3.5">
                    {engineLabel(row.engine)} · {localTime(row.observedAt)}
                    <CitationAttribution attribution={row.citationAttribution[index]} />
                    {id && (
                      <IconButton
                        className="ml-auto"
                        icon="trash-2"
                        label="删除引用源"
                        disabled={frame.busy || locked}
                        onClick={() => onDelete(id)}
                      />
                    )}
                  </div>
                )
              })}
            </details>
          </li>
        ))}
      </ul>
      <p className="cap muted">{CITATION_ATTRIBUTION_NOTICE}</p>
    </ModalDialog>
  )
}
