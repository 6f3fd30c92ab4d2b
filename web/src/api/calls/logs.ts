import { call, path, type Version, write } from '../call.ts'

interface LogFilters {
  page?: number
  pageSize?: number
  category?: string
  search?: string
}

/** A click on something that carries an operation label. */
export interface DesktopClick {
  label: string
  pathname: string
  eventId: string
}

interface ErrorLogChange {
  status: string
  resolutionNote: string
  version: Version
}

export const logs = {
  operationLogs: (filters?: LogFilters) =>
    call('GET', '/operation-logs', { query: logQuery(filters) }),
  operationLogStats: () => call('GET', '/operation-logs/stats'),
  recordDesktopClick: (click: DesktopClick) =>
    write('POST', '/operation-logs/desktop-click', { body: click }),

  errorLogs: ({ status, ...filters }: LogFilters & { status?: string } = {}) =>
    call('GET', '/error-logs', { query: { ...logQuery(filters), status: status || undefined } }),
  errorLog: (logId: string) => call('GET', path`/error-logs/${logId}`),
  errorLogBundle: (logId: string) => call('GET', path`/error-logs/${logId}/bundle`),
  createErrorLog: (report: object) => write('POST', '/error-logs', { body: report }),
  updateErrorLog: (logId: string, changes: ErrorLogChange) =>
    write('PATCH', path`/error-logs/${logId}`, { body: changes }),
}

function logQuery({ page, pageSize, category, search }: LogFilters = {}) {
  return {
    page: page || 1,
    pageSize: pageSize || 20,
    category: category || undefined,
    search: search || undefined,
  }
}
