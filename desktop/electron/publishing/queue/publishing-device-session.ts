/** Why a login may not execute work on this computer, in the host's own words. */

type BlockTexts = Record<'unregistered' | 'impersonated', string>

const BLOCKED_SESSION_TEXT: BlockTexts = {
  unregistered: '请更新客户端并重新登录以登记本机，才能执行发布',
  impersonated: '代登录只能查看、取消或重新排队',
}

const MONITOR_DEVICE_TEXT: BlockTexts = {
  unregistered: '这台电脑尚未登记为执行设备，请更新客户端并重新登录后再执行',
  impersonated: '代登录会话不能执行客户电脑上的任务，可以查看、取消或重新排队',
}

/** Empty for a user who may claim publishing tasks. */
export function publishingExecutionBlock(user: Record<string, unknown>): string {
  return blockText(user.publishingExecution, BLOCKED_SESSION_TEXT)
}

export function monitorExecutionBlock(user: Record<string, unknown>): string {
  return blockText(user.publishingExecution, MONITOR_DEVICE_TEXT)
}

/** The service's words for a refused computer are shown only when they are ours. */
export function monitorDeviceRefusalText(serviceText: unknown): string {
  const { impersonated, unregistered } = MONITOR_DEVICE_TEXT
  return serviceText === impersonated ? impersonated : unregistered
}

function blockText(execution: unknown, texts: BlockTexts): string {
  // An older service doesn't send the member.
  if (execution === undefined || execution === null || execution === 'allowed') return ''
  return execution === 'impersonated' ? texts.impersonated : texts.unregistered
}
