import { call, path, type Version, write } from '../call.ts'

/** Articles that the website gets by itself. */
export const websiteTasks = {
  websiteTasks: () => call('GET', '/website/tasks'),
  createWebsiteTask: (task: object, idempotencyKey: string) =>
    write('POST', '/website/tasks', { body: task, idempotencyKey }),
  updateWebsiteTask: (taskId: string, task: object, idempotencyKey: string) =>
    write('PUT', path`/website/tasks/${taskId}`, { body: task, idempotencyKey }),
  toggleWebsiteTask: (
    taskId: string,
    enabled: boolean,
    expectedVersion: Version,
    idempotencyKey: string,
    expectedUnitCost?: number,
  ) =>
    write('PATCH', path`/website/tasks/${taskId}/enabled`, {
      body: { enabled, expectedVersion, expectedUnitCost },
      idempotencyKey,
    }),
  deleteWebsiteTask: (taskId: string, expectedVersion: Version, idempotencyKey: string) =>
    write('DELETE', path`/website/tasks/${taskId}`, { body: { expectedVersion }, idempotencyKey }),
}
