import type { MonitorRow } from '../../../contracts/monitoring/monitor-records.ts'
import { engineLabel } from '../../../domain/monitor-engines.ts'
import { SENTIMENT_LABELS } from '../shared/report/report-rows.ts'

const COLUMNS: Record<string, (row: MonitorRow) => string | number> = {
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

/** Without it spreadsheets read the Chinese as another encoding. */
const BYTE_ORDER_MARK = '\ufeff'

export function monitorResultsCsv(rows: readonly MonitorRow[]): string {
  const values = rows.map((row) => Object.values(COLUMNS).map((read) => String(read(row))))
  const lines = [Object.keys(COLUMNS), ...values].map((line) => `${line.map(field).join(',')}\r\n`)
  return BYTE_ORDER_MARK + lines.join('')
}

/** Answers come from outside, and a spreadsheet runs what begins like a formula. */
function field(text: string): string {
  const inert = /^\s*[=+@-]/u.test(text) ? `'${text}` : text
  return `"${inert.replaceAll('"', '""')}"`
}
