import type { PreviewSnapshot } from './preview-traffic.ts'

const MAX_LINES = 12

/** Logs the previews' traffic when it has changed, a few times at most, and once more at the end. */
export function createXiaohongshuPreviewReporter(
  read: () => PreviewSnapshot,
  log: (line: string) => void = console.info,
): { report: (final?: boolean) => PreviewSnapshot } {
  let lastFingerprint = ''
  let lines = 0
  let hasEnded = false
  return {
    report(final = false) {
      const snapshot = read()
      const fingerprint = JSON.stringify(snapshot, (name, value: unknown) =>
        name === 'startedMs' || name === 'elapsedMs' ? undefined : value,
      )
      const isDue = final ? !hasEnded : fingerprint !== lastFingerprint && lines < MAX_LINES
      if (isDue && snapshot.requests.length > 0) {
        log(`[VYR_XHS_IMAGE_PREVIEW] ${JSON.stringify(snapshot)}`)
        lastFingerprint = fingerprint
        lines += 1
        hasEnded ||= final
      }
      return snapshot
    },
  }
}

/** A hint for the person; empty when no preview has failed. */
export function describeXiaohongshuPreviewFailure({ requests }: PreviewSnapshot): string {
  const advice = '请保留草稿，在官方页面核对配图恢复后再重试'
  const refused = requests.findLast(({ status }) => (status ?? 0) >= 400)
  if (refused) {
    const content = refused.mimeClass === 'html' ? '（返回了网页内容）' : ''
    return `本窗口观测到小红书预览图 HTTP ${refused.status}${content}。${advice}`
  }
  if (requests.some(({ error }) => error === 'ERR_BLOCKED_BY_ORB')) {
    return `本窗口观测到小红书预览图被浏览器拦截。${advice}`
  }
  return requests.some(({ state }) => state === 'failed')
    ? '本窗口观测到小红书预览图请求未完成。请保留草稿并在官方页面核对配图，再决定是否重试'
    : ''
}
