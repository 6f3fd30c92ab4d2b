import { asCount, asFlag, asText, lenient, lenientList } from '../lenient.ts'
import { asObject, keyOf, numberOr, readId } from '../readers.ts'

export const ERROR_LOG_CATEGORIES = {
  startup: '启动异常',
  auth: '账号授权',
  publishing: '内容发布',
  monitor: '监控查询',
  network: '网络连接',
  update: '客户端更新',
  other: '其他问题',
} as const
export type ErrorCategory = keyof typeof ERROR_LOG_CATEGORIES

export const ERROR_LOG_STATUSES = {
  pending: '待处理',
  processing: '处理中',
  resolved: '已解决',
} as const
export type ErrorStatus = keyof typeof ERROR_LOG_STATUSES

const ROW = {
  id: readId,
  status: (value: unknown): ErrorStatus => (keyOf(ERROR_LOG_STATUSES)(value) ? value : 'pending'),
  category: (value: unknown): ErrorCategory =>
    keyOf(ERROR_LOG_CATEGORIES)(value) ? value : 'other',
  description: asText,
  username: asText,
  source: asText,
  clientInfo: asObject,
  createdAt: asText,
}

export const readErrorLogPage = lenient({ items: lenientList(ROW), total: asCount })
export type ErrorLogRow = ReturnType<typeof readErrorLogPage>['items'][number]

export const readErrorLogRecord = lenient({
  ...ROW,
  loginDeviceId: asText,
  logContent: asText,
  resolutionNote: asText,
  version: (value) => numberOr(value, asText(value)),
})
export type ErrorLogRecord = ReturnType<typeof readErrorLogRecord>

/** `data` is a gzip file in base64. */
export const readErrorLogBundle = lenient({ data: asText, complete: asFlag })

export interface ErrorLogUpload {
  /** By it the service knows a report that is sent again. */
  clientEventId: string
  category: string
  description: string
  errorSummary: string
  logContent: string
  clientInfo: Record<string, unknown>
  source: 'desktop' | 'web'
}
