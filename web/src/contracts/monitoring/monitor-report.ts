import { isRecord } from '#bridge/shapes.ts'
import { asObject, ensure, recordOf, text, textOr } from '../readers.ts'

/** The service's report on a monitoring task. Its rows are read by the pages that show them. */
export interface MonitorReport extends Record<string, unknown> {
  results: unknown[]
  summary: Record<string, unknown>
}

export function isMonitorReport(value: unknown): value is MonitorReport {
  return isRecord(value) && Array.isArray(value.results) && isRecord(value.summary)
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
