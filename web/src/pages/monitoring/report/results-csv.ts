import type { MonitorResultRow } from '../../../contracts/monitoring/monitor-records.ts'
import { engineLabel } from '../../../domain/monitor-engines.ts'
import { formatCsv, type CsvColumns } from '../../../domain/text/csv.ts'
import { SENTIMENT_LABELS } from '../shared/report/report-rows.ts'

const COLUMNS: CsvColumns<MonitorResultRow> = {
  提问词: (row) => row.question,
  引擎: (row) => engineLabel(row.engine),
  是否提及: (row) => (row.mentioned ? '是' : '否'),
  排名: (row) => row.rank || '-',
  位置: (row) => (row.mentioned ? row.position : '-'),
  情感: (row) => SENTIMENT_LABELS[row.sentiment] ?? '',
  联系方式曝光: (row) => (row.contactExposed ? '是' : '否'),
  曝光类型: (row) => row.contactHits.map(({ kind }) => kind).join('|'),
  自家引用: (row) => row.ownCitationCount,
  第三方引用: (row) => row.thirdPartyCitationCount,
  回答摘要: (row) => row.answerSnippet,
  检查时间: (row) => row.observedAt,
  失败原因: (row) => row.error,
}

export function monitorResultsCsv(rows: readonly MonitorResultRow[]): string {
  return formatCsv(COLUMNS, rows)
}
