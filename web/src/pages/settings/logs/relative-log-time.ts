const MINUTE = 60
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/** How long ago it was, and when: in the time of this computer, where the reader sits. */
export function relativeLogTime(time: string, now = new Date()): { ago: string; at: string } {
  const then = new Date(time)
  if (Number.isNaN(then.getTime())) return { ago: '未知时间', at: '' }
  const isToday = then.toDateString() === now.toDateString()
  const date = isToday ? '今天' : `${then.getMonth() + 1}/${then.getDate()}`
  const clock = [then.getHours(), then.getMinutes(), then.getSeconds()]
    .map((part) => String(part).padStart(2, '0'))
    .join(':')
  // A clock that runs behind the service's sees entries from the future.
  const seconds = Math.max(0, (now.getTime() - then.getTime()) / 1000)
  return { ago: elapsedText(seconds), at: `${date} ${clock}` }
}

function elapsedText(seconds: number): string {
  if (seconds < MINUTE) return '刚刚'
  if (seconds < HOUR) return `${Math.floor(seconds / MINUTE)}分钟前`
  if (seconds < DAY) return `${Math.floor(seconds / HOUR)}小时前`
  return `${Math.floor(seconds / DAY)}天前`
}
