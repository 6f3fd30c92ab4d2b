import type { PublishTaskRecord } from '../../../contracts/publishing/publishing-task.ts'
import { platformDisplayName } from '../../../domain/platform-catalogue.ts'
import { taskStatusPresentation } from '../tasks/task-status.ts'
import { activityTime } from '../tasks/task-times.ts'

const COLUMNS: [header: string, value: (record: PublishTaskRecord) => string][] = [
  ['文章标题', ({ title }) => title],
  ['平台', ({ platformKey }) => platformDisplayName(platformKey)],
  ['账号', ({ accountName }) => accountName],
  ['状态', (record) => taskStatusPresentation(record).label],
  ['发布时间', (record) => (record.status === 'published' ? activityTime(record) : '')],
  ['更新时间', ({ updatedAt }) => updatedAt],
  ['创建时间(参考)', ({ createdAt }) => createdAt],
  ['公开链接', ({ publishedUrl }) => publishedUrl],
  ['失败原因', ({ error }) => error],
]

/** Without it spreadsheets read the file in the system's own encoding. */
const BYTE_ORDER_MARK = '\uFEFF'

export function recordsCsv(records: readonly PublishTaskRecord[]): string {
  const rows = [
    COLUMNS.map(([header]) => header),
    ...records.map((record) => COLUMNS.map(([, value]) => value(record))),
  ]
  return BYTE_ORDER_MARK + rows.map((cells) => `${cells.map(csvCell).join(',')}\r\n`).join('')
}

/** Titles and names come from outside, and a spreadsheet runs what looks like a formula. */
function csvCell(value: string): string {
  const text = /^\s*[=+@-]/u.test(value) ? `'${value}` : value
  return `"${text.replaceAll('"', '""')}"`
}
