import { isRecord } from '#bridge/shapes.ts'
import { asText, lenient } from '../lenient.ts'
import { ensure, isList, isNumber, pick, readId, text } from '../readers.ts'
import { CONTROL_OR_DELETE } from '../text-rules.ts'

const readMembers = lenient({
  id: readId,
  category: asText,
  action: asText,
  username: asText,
  ip: asText,
  detail: asText,
  created_at: asText,
})

/** What somebody did, as the service wrote it down. A text that it doesn't know is empty. */
export type OperationLogEntry = ReturnType<typeof readEntry>

function readEntry(value: unknown) {
  const { created_at: createdAt, ...entry } = readMembers(value)
  return { ...entry, createdAt }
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
