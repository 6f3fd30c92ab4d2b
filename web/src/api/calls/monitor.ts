import { parsePublicMonitorReport } from '../../contracts/monitoring/monitor-report.ts'
import { parseMonitorShareState } from '../../contracts/monitoring/report-share.ts'
import { call, type CallOptions, path, type Version, write } from '../call.ts'
import { publicApiRequest } from '../request.ts'

interface MonitorTask {
  brandName: string
  brandDomain?: string
}

type RetestStep = 'create' | 'submit' | 'finalize'

/** Monitoring tasks: what answer engines say about a brand. */
export const monitor = {
  monitor: () => call('GET', '/monitor'),
  createMonitor: (task: MonitorTask) => write('POST', '/monitor', { body: task }),
  getMonitor: (taskId: string) => call('GET', path`/monitor/${taskId}`),
  updateMonitor: (taskId: string, changes: object) =>
    write('PUT', path`/monitor/${taskId}`, { body: changes }),
  engineLoginStatus: () => call('GET', '/monitor/engines/login-status'),

  executeMonitor: (
    taskId: string,
    questionIds: readonly string[],
    engines: readonly string[],
    idempotencyKey: string,
  ) =>
    write('POST', path`/monitor/${taskId}/execute`, {
      body: { questionIds, engines },
      idempotencyKey,
    }),
  monitorJobs: (taskId: string) => call('GET', path`/monitor/${taskId}/jobs`),
  cancelMonitorJob: (taskId: string, jobId: string) =>
    write('POST', path`/monitor/${taskId}/jobs/${jobId}/cancel`, { body: {} }),

  monitorResults: (taskId: string, startDate?: string, endDate?: string) =>
    call('GET', path`/monitor/${taskId}/results`, {
      query: { startDate: startDate || undefined, endDate: endDate || undefined },
    }),
  deleteMonitorResult: (taskId: string, resultId: string) =>
    write('DELETE', path`/monitor/${taskId}/results/${resultId}`),
  monitorReport: (taskId: string) => call('GET', path`/monitor/${taskId}/report`),
  deleteMonitorCitation: (taskId: string, citationId: string) =>
    write('DELETE', path`/monitor/${taskId}/citation-sources/${citationId}`),

  monitorPlans: (taskId: string) => call('GET', path`/monitor/${taskId}/plans`),
  createMonitorPlan: (taskId: string, plan: object) =>
    write('POST', path`/monitor/${taskId}/plans`, { body: plan }),
  changeMonitorPlan: (taskId: string, planId: string, decision: string, expectedVersion: Version) =>
    write('PATCH', path`/monitor/${taskId}/plans/${planId}`, {
      body: { decision, expectedVersion },
    }),

  monitorRetests: (taskId: string) => call('GET', path`/monitor/${taskId}/retests`),
  /** Only a new retest has no id yet. A `requestId` in the body keeps a step from happening twice. */
  writeRetest: (taskId: string, step: RetestStep, body: object, retestId = '') =>
    write(
      'POST',
      step === 'create'
        ? path`/monitor/${taskId}/retests`
        : path`/monitor/${taskId}/retests/${retestId}/${step}`,
      { body },
    ),

  monitorShare: (taskId: string) =>
    call('GET', path`/monitor/${taskId}/share`).then(parseMonitorShareState),
  createMonitorShare: (taskId: string) =>
    write('POST', path`/monitor/${taskId}/share`, { body: {} }, parseMonitorShareState),
  revokeMonitorShare: (taskId: string) =>
    write('DELETE', path`/monitor/${taskId}/share`, {}, parseMonitorShareState),
  publicMonitorReport: (shareToken: string, { signal }: Pick<CallOptions, 'signal'> = {}) =>
    publicApiRequest(path`/public/monitor-report/${shareToken}`, { signal }).then(
      parsePublicMonitorReport,
    ),

  monitorReportCustomers: () => call('GET', '/monitor/reports/customers'),
  monitorMonthlyReport: (month: string, customerId: string) =>
    call('GET', '/monitor/monthly-report', { query: { month, customerId } }),
}
