import { isUuid } from '#bridge/identifiers.ts'
import { isRecord, isText, oneOf } from '#bridge/shapes.ts'
import { Hono } from 'hono'
import {
  assertCurrent,
  found,
  pageOf,
  readBody,
  Refusal,
  type ServiceContext,
  type ServiceEnv,
} from '../../http.ts'
import { caller, callerSession } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { BundleUpload } from './error-log-bundle.ts'

export interface ErrorLog {
  id: string
  accountId: string
  loginDeviceId: string
  status: 'pending' | 'processing' | 'resolved'
  category: string
  description: string
  errorSummary: string
  logContent: string
  clientInfo: Record<string, unknown>
  source: 'desktop' | 'web'
  resolutionNote: string
  version: number
  createdAt: string
  /** The page diagnostics that belong to the log, as far as they have arrived. */
  upload?: BundleUpload
}

const isStatus = oneOf(['pending', 'processing', 'resolved'])
const isSource = oneOf(['desktop', 'web'])
const isCategory = oneOf(['startup', 'auth', 'publishing', 'monitor', 'network', 'update', 'other'])

export function routes(store: Store) {
  const app = new Hono<ServiceEnv>()

  const named = (c: ServiceContext, id: string) => {
    const account = caller(c)
    return found(
      store.errorLogs.get(id),
      (log) => account.role === 'platform' || log.accountId === account.id,
    )
  }
  const row = (log: ErrorLog) => ({
    id: log.id,
    status: log.status,
    category: log.category,
    description: log.description,
    username: store.accounts.get(log.accountId)?.username ?? '',
    source: log.source,
    clientInfo: log.clientInfo,
    createdAt: log.createdAt,
  })
  const detail = (log: ErrorLog) => ({
    ...row(log),
    userId: log.accountId,
    loginDeviceId: log.loginDeviceId,
    logContent: log.logContent,
    resolutionNote: log.resolutionNote,
    version: log.version,
  })

  app.get('/error-logs', (c) => {
    const account = caller(c)
    const { category = '', status = '', search = '' } = c.req.query()
    const rows = [...store.errorLogs.values()]
      .filter((log) => account.role === 'platform' || log.accountId === account.id)
      .filter((log) => category === '' || log.category === category)
      .filter((log) => status === '' || log.status === status)
      .map(row)
      .filter((log) =>
        `${log.username} ${log.description} ${String(log.clientInfo.clientIp)}`.includes(search),
      )
      .toSorted((a, b) => b.createdAt.localeCompare(a.createdAt))
    return c.json(pageOf(c, rows))
  })

  app.get('/error-logs/:id', (c) => c.json(detail(named(c, c.req.param('id')))))

  app.post('/error-logs', async (c) => {
    const { id: accountId } = caller(c)
    const { clientEventId, category, description, errorSummary, logContent, clientInfo, source } =
      await readBody(c)
    if (
      !isUuid(clientEventId) ||
      !isCategory(category) ||
      !isText(description, 1, 5000) ||
      !isText(errorSummary, 0, 5000) ||
      typeof logContent !== 'string' ||
      !isRecord(clientInfo) ||
      !isSource(source)
    ) {
      throw new Refusal(400, '错误日志格式无效')
    }
    if (logContent.length > 1_000_000) throw new Refusal(413, '错误日志过大')
    const log: ErrorLog = {
      id: crypto.randomUUID(),
      accountId,
      loginDeviceId: callerSession(c).deviceId ?? '',
      status: 'pending',
      category,
      description,
      errorSummary,
      logContent,
      clientInfo: { ...clientInfo, clientIp: '127.0.0.1' },
      source,
      resolutionNote: '',
      version: 1,
      createdAt: store.now().toISOString(),
    }
    store.errorLogs.set(log.id, log)
    return c.json({ id: log.id }, 201)
  })

  app.patch('/error-logs/:id', async (c) => {
    caller(c, 'platform')
    const log = named(c, c.req.param('id'))
    const { status, resolutionNote, version } = await readBody(c)
    if (!isStatus(status) || !isText(resolutionNote, 0, 4000)) {
      throw new Refusal(400, '处理结果格式无效')
    }
    assertCurrent(version, log.version)
    return c.json(detail(Object.assign(log, { status, resolutionNote, version: log.version + 1 })))
  })

  app.post('/error-logs/:id/bundle', async (c) => {
    const log = named(c, c.req.param('id'))
    const body = await readBody(c)
    if (!log.upload || log.upload.sha256 !== body.sha256) log.upload = new BundleUpload(body)
    return c.json(await log.upload.receive(body))
  })

  app.get('/error-logs/:id/bundle', (c) => {
    const bundle = named(c, c.req.param('id')).upload?.stored
    if (!bundle) throw new Refusal(404, '诊断包尚未上传或已过期')
    return c.json({ data: bundle.data, complete: bundle.complete })
  })

  return app
}
