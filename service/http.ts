import { isRecord, isText, isWhole } from '#bridge/shapes.ts'
import type { Context } from 'hono'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import type { Account } from './families/accounts/accounts.ts'
import type { Session } from './sessions.ts'

/** How a write stands in the operation log. */
export interface WriteDescription {
  category: string
  action: string
  detail?: string
}

/** What a route knows of a request: whose it is, if anybody is signed in. */
export interface ServiceEnv {
  Variables: { session?: Session; account?: Account; write?: WriteDescription }
}
export type ServiceContext = Context<ServiceEnv>

/** A refused request. Thrown anywhere in a route, it becomes the service's error reply. */
export class Refusal extends Error {
  readonly status: ContentfulStatusCode
  readonly reply: Record<string, unknown>

  /**
   * The message is shown to the user as it is; clients decide by the code. `terminal` says that
   * sending the request again cannot change its outcome.
   */
  constructor(
    status: ContentfulStatusCode,
    message: string,
    code?: string,
    details: { requestId?: string; terminal?: boolean } = {},
  ) {
    super(message)
    this.status = status
    this.reply = { error: message, code, ...details }
  }
}

export function forbidden(): Refusal {
  return new Refusal(403, '当前账号没有此操作权限', 'FORBIDDEN')
}

/** The JSON object that was sent. */
export async function readBody(c: ServiceContext): Promise<Record<string, unknown>> {
  const body: unknown = await c.req.json().catch(() => undefined)
  if (!isRecord(body)) throw new Refusal(400, '请求内容格式无效')
  return body
}

/** A list of a request: so many entries, each of which passes the test. */
export function isList<T>(
  value: unknown,
  isEntry: (entry: unknown) => entry is T,
  min: number,
  max: number,
): value is T[] {
  return Array.isArray(value) && isWhole(value.length, min, max) && value.every(isEntry)
}

/** A name or an identifier. */
export const isName = (value: unknown): value is string => isText(value, 1, 200)

/** The record that the route names, when it is there and the caller may see it. */
export function found<T>(record: T | undefined, allowed: (record: T) => boolean = () => true): T {
  if (record === undefined || !allowed(record)) throw new Refusal(404, '内容不存在或无权访问')
  return record
}

/** Refuses an edit that was made on an older copy of the record. */
export function assertCurrent(expected: unknown, current: string | number): void {
  if (expected !== current) {
    throw new Refusal(409, '内容已被更新，请刷新后重试', 'VERSION_CONFLICT')
  }
}

/** The page of a list that `page` and `pageSize` ask for, with the number of all rows. */
export function pageOf<T>(c: ServiceContext, rows: readonly T[]): { items: T[]; total: number } {
  const page = Math.max(1, Number(c.req.query('page')) || 1)
  const size = Math.min(100, Math.max(1, Number(c.req.query('pageSize')) || 20))
  return { items: rows.slice((page - 1) * size, page * size), total: rows.length }
}
