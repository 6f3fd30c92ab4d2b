import { isRecord } from '#bridge/shapes.ts'
import { asCount, asText, eachOf, lenient, textOrNull } from '../lenient.ts'
import { asObject, ensure, recordOf, text } from '../readers.ts'
import { readMonitorRow } from './monitor-records.ts'

/** The service's report on a monitoring task. Its rows are read by the pages that show them. */
export interface MonitorReport extends Record<string, unknown> {
  results: unknown[]
  summary: Record<string, unknown>
}

export function isMonitorReport(value: unknown): value is MonitorReport {
  return isRecord(value) && Array.isArray(value.results) && isRecord(value.summary)
}

const readFigures = lenient({
  totalQuestions: asCount,
  mentionRate: asCount,
  mentionedCount: asCount,
  top1Count: asCount,
  top3Count: asCount,
  top10Count: asCount,
  positiveCount: asCount,
  neutralCount: asCount,
  negativeCount: asCount,
  competitorCount: asCount,
  contactExposureCount: asCount,
  ownCitationTotal: asCount,
})
export type MonitorReportSummary = ReturnType<typeof readFigures>

/** A report as the pages show it: the figures of its latest execution, else those of all time. */
export function readMonitorReport(reply: unknown) {
  const { results, latest, summary } = asObject(reply)
  return {
    rows: eachOf(readMonitorRow)(results),
    figures: readFigures(latest ?? summary),
    /** Empty when the task has never run. */
    lastRunAt: asText(asObject(latest).observedAt),
  }
}

const readShare = lenient({ createdAt: asText, expiresAt: textOrNull })

/** A report as anyone sees it who holds its link. */
export interface PublicMonitorReport {
  task: Record<string, unknown> & { id: string; brandName: string }
  report: MonitorReport
  share: ReturnType<typeof readShare>
}

const isTask = recordOf({ id: text(), brandName: text() })

export function parsePublicMonitorReport(reply: unknown): PublicMonitorReport {
  ensure(
    isRecord(reply) && isRecord(reply.task) && isMonitorReport(reply.report),
    '分享报告不存在或已被撤销',
  )
  const { task, report } = reply
  ensure(isTask(task), '分享报告内容无效')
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
    share: readShare(reply.share),
  }
}

function without(value: Record<string, unknown>, member: string): Record<string, unknown> {
  return Object.fromEntries(Object.entries(value).filter(([key]) => key !== member))
}
