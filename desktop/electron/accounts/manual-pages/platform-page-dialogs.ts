import { dialog, type BrowserWindow } from 'electron'

/** What the client itself says in a platform's window. */

const UNDERSTOOD = ['知道了']

export function tellPageFailure(window: BrowserWindow, message: string): void {
  tell(window, 'error', '页面未能打开', message)
}

export function tellLoginNotSaved(window: BrowserWindow, message: string): void {
  tell(window, 'warning', '公众号登录未保存', message)
}

function tell(
  window: BrowserWindow,
  type: 'error' | 'warning',
  title: string,
  message: string,
): void {
  // Nobody waits for the answer, and the window may close before it comes.
  dialog.showMessageBox(window, { type, title, message, buttons: UNDERSTOOD }).catch(() => {})
}

/** Whether to leave a page that objects. The signal closes the question. */
export async function confirmLeaving(window: BrowserWindow, signal: AbortSignal): Promise<boolean> {
  const leave = 1
  const { response } = await dialog.showMessageBox(window, {
    type: 'question',
    message: '离开当前页面？',
    detail: '平台提示当前页面有未保存的内容，离开后可能丢失。',
    buttons: ['留在当前页', '离开页面'],
    defaultId: 0,
    cancelId: 0,
    signal,
  })
  return response === leave
}

/** Whether the user wants to take Bilibili's exam with this account. The signal closes the question. */
export async function confirmQualification(
  window: BrowserWindow,
  accountName: string,
  signal: AbortSignal,
): Promise<boolean> {
  const go = 1
  const { response } = await dialog.showMessageBox(window, {
    type: 'info',
    title: 'B站转正答题',
    message: '使用当前账号前往官方答题',
    detail: [
      `当前绑定账号：${accountName}`,
      'B站提示需要转正时，请由账号本人完成官方答题。已转正的账号无需重复答题。',
      '将在此窗口沿用当前登录状态。完成后点击顶部“返回专栏发布页”，以 B站显示的投稿权限为准。',
    ].join('\n\n'),
    buttons: ['暂不前往', '前往官方答题'],
    defaultId: go,
    cancelId: 0,
    signal,
  })
  return response === go
}
