import { isRecord } from '#bridge/shapes.ts'
import { asObject, ensure, isList, isNumber, pick, readId, text, textOr } from '../readers.ts'
import { CONTROL_OR_DELETE } from '../text-rules.ts'

/** What somebody did, as the service wrote it down. A text that it doesn't know is empty. */
export interface OperationLogEntry {
  id: string
  category: string
  action: string
  username: string
  ip: string
  detail: string
  createdAt: string
}

export interface OperationLogPage {
  items: OperationLogEntry[]
  /** How many entries match, on all pages. */
  total: number
}

export function parseOperationLogPage(reply: unknown): OperationLogPage {
  const page = pick(reply, { items: isList, total: isNumber }, '操作日志响应格式无效')
  return { items: page.items.map(readEntry), total: page.total }
}

function readEntry(value: unknown): OperationLogEntry {
  const entry = asObject(value)
  return {
    id: readId(entry.id),
    category: textOr(entry.category, ''),
    action: textOr(entry.action, ''),
    username: textOr(entry.username, ''),
    ip: textOr(entry.ip, ''),
    detail: textOr(entry.detail, ''),
    createdAt: textOr(entry.created_at, ''),
  }
}

/** The categories that occur in the logs. */
export function parseLogCategories(reply: unknown): string[] {
  const message = '日志分类响应无效'
  ensure(Array.isArray(reply), message)
  return reply.map((entry) => {
    ensure(isRecord(entry), message)
    const { category } = entry
    ensure(text(1, 80)(category) && !CONTROL_OR_DELETE.test(category), message)
    return category
  })
}
