import type { PublishTaskRecord } from '../../../contracts/publishing/publishing-task.ts'
import { platformDisplayName } from '../../../domain/platform-catalogue.ts'
import { formatCsv, type CsvColumns } from '../../../domain/text/csv.ts'
import { taskStatusPresentation } from '../tasks/task-status.ts'
import { activityTime } from '../tasks/task-times.ts'

const COLUMNS: CsvColumns<PublishTaskRecord> = {
  文章标题: ({ title }) => title,
  平台: ({ platformKey }) => platformDisplayName(platformKey),
  账号: ({ accountName }) => accountName,
  状态: (record) => taskStatusPresentation(record).label,
  发布时间: (record) => (record.status === 'published' ? activityTime(record) : ''),
  更新时间: ({ updatedAt }) => updatedAt,
  '创建时间(参考)': ({ createdAt }) => createdAt,
  公开链接: ({ publishedUrl }) => publishedUrl,
  失败原因: ({ error }) => error,
}

export function recordsCsv(records: readonly PublishTaskRecord[]): string {
  return formatCsv(COLUMNS, records)
}
