import { isRecord, isText } from '#bridge/shapes.ts'
import type { MiddlewareHandler } from 'hono'
import type { ServiceEnv } from '../../http.ts'
import type { Store } from '../../store.ts'

/** Everybody who reaches the stand-in is on this computer. */
export const LOOPBACK = '127.0.0.1'

interface Arrival {
  receivedAt: string
  remoteAddress: string
}

/** What a desktop says of itself in a header of its requests. */
interface SelfReport {
  reportedBuild: string
  connection?: unknown
}

/** The last request of a computer, with the last heartbeat and self-report that came before. */
export interface RequestTrace extends Arrival, Partial<SelfReport> {
  route: string
  httpStatus: number
  metadata?: 'reported' | 'invalid'
  lastHeartbeat?: Arrival & { httpStatus: number }
  lastReported?: Arrival & SelfReport
}

/** Notes with each registered computer what the service has last seen of it. */
export function traceRequests(store: Store): MiddlewareHandler<ServiceEnv> {
  return async (c, next) => {
    await next()
    const device = store.devices.get(c.get('session')?.deviceId ?? '')
    if (!device) return
    const arrival = { receivedAt: store.now().toISOString(), remoteAddress: LOOPBACK }
    const httpStatus = c.res.status
    const header = c.req.header('x-vyr-desktop-info')
    const report = readSelfReport(header)
    const isHeartbeat = c.req.path === '/api/auth/device-activity'
    device.trace = {
      ...arrival,
      ...report,
      route: c.req.path,
      httpStatus,
      ...(header !== undefined && { metadata: report ? 'reported' : 'invalid' }),
      lastHeartbeat: isHeartbeat ? { ...arrival, httpStatus } : device.trace?.lastHeartbeat,
      lastReported: report ? { ...arrival, ...report } : device.trace?.lastReported,
    }
  }
}

function readSelfReport(header = ''): SelfReport | undefined {
  try {
    const info: unknown = JSON.parse(header)
    if (!isRecord(info) || info.schema !== 1 || !isText(info.buildRevision, 1, 64)) return undefined
    return { reportedBuild: info.buildRevision, connection: info.connection }
  } catch {
    return undefined
  }
}
