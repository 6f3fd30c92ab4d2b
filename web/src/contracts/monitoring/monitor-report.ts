import { isRecord } from '#bridge/shapes.ts'
import { asObject, ensure, listFromReply, numberOr, recordOf, text, textOr } from '../readers.ts'
import { readMonitorRow } from './monitor-records.ts'

/** The service's report on a monitoring task. Its rows are read by the pages that show them. */
export interface MonitorReport extends Record<string, unknown> {
  results: unknown[]
  summary: Record<string, unknown>
}

export function isMonitorReport(value: unknown): value is MonitorReport {
  return isRecord(value) && Array.isArray(value.results) && isRecord(value.summary)
}

export type MonitorReportSummary = ReturnType<typeof readFigures>

/** A report as the pages show it: the figures of its latest execution, else those of all time. */
export function readMonitorReport(reply: unknown) {
  const { results, latest, summary } = asObject(reply)
  return {
    rows: listFromReply(results).map(readMonitorRow),
    figures: readFigures(asObject(latest ?? summary)),
    /** Empty when the task has never run. */
    lastRunAt: textOr(asObject(latest).observedAt, ''),
  }
}

function readFigures(summary: Record<string, unknown>) {
  const count = (name: string) => numberOr(summary[name], 0)
  return {
    totalQuestions: count('totalQuestions'),
    mentionRate: count('mentionRate'),
    mentionedCount: count('mentionedCount'),
    top1Count: count('top1Count'),
    top3Count: count('top3Count'),
    top10Count: count('top10Count'),
    positiveCount: count('positiveCount'),
    neutralCount: count('neutralCount'),
    negativeCount: count('negativeCount'),
    competitorCount: count('competitorCount'),
    contactExposureCount: count('contactExposureCount'),
    ownCitationTotal: count('ownCitationTotal'),
  }
}

/** A report as anyone sees it who holds its link. */
export interface PublicMonitorReport {
  task: Record<string, unknown> & { id: string; brandName: string }
  report: MonitorReport
  share: { createdAt: string; expiresAt: string | null }
}

const isTask = recordOf({ id: text(), brandName: text() })

export function parsePublicMonitorReport(reply: unknown): PublicMonitorReport {
  ensure(
    isRecord(reply) && isRecord(reply.task) && isMonitorReport(reply.report),
    '分享报告不存在或已被撤销',
  )
  const { task, report } = reply
  ensure(isTask(task), '分享报告内容无效')
  const share = asObject(reply.share)
  return {
    task,
    // Which sources belong to whom is only for the brand itself.
    report: {
      ...without(report, 'attribution'),
      results: report.results.map((result) =>
        isRecord(result) ? without(result, 'citationAttribution') : result,
      ),
      summary: report.summary,
    },
    share: { createdAt: textOr(share.createdAt, ''), expiresAt: textOr(share.expiresAt, null) },
  }
}

function without(value: Record<string, unknown>, member: string): Record<string, unknown> {
  return Object.fromEntries(Object.entries(value).filter(([key]) => key !== member))
}
