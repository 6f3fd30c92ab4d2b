/** As zh-CN writes a time, "2026/3/1 08:00:00", wherever the reader is. Empty when it is none. */
export function beijingTime(time: string): string {
  const instant = new Date(time)
  if (Number.isNaN(instant.getTime())) return ''
  return instant.toLocaleString('zh-CN', { timeZone: 'Asia/Shanghai', hourCycle: 'h23' })
}
