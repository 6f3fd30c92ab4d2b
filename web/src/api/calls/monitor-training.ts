import { call, path, write } from '../call.ts'

export const monitorTraining = {
  monitorTrainingQuote: () => call('GET', '/monitor-training/quote'),
  draftMonitorTrainingPlan: (request: object) =>
    write('POST', '/monitor-training/draft-plan', { body: request }),
  monitorTrainingCustomers: () => call('GET', '/monitor-training/customers'),
  monitorTrainingCustomerMaterials: (customerId: string) =>
    call('GET', path`/monitor-training/customers/${customerId}/materials`),

  monitorTrainingTasks: () => call('GET', '/monitor-training/tasks'),
  createMonitorTrainingTask: (task: object) =>
    write('POST', '/monitor-training/tasks', { body: task }),
  updateMonitorTrainingTask: (taskId: string, task: object) =>
    write('PUT', path`/monitor-training/tasks/${taskId}`, { body: task }),
  deleteMonitorTrainingTask: (taskId: string) =>
    write('DELETE', path`/monitor-training/tasks/${taskId}`),
  monitorTrainingRuns: (taskId?: string) =>
    call('GET', taskId ? path`/monitor-training/runs?taskId=${taskId}` : '/monitor-training/runs'),
}
