/** A time in the viewer's own time zone, as zh-CN writes it. Empty when it can't be read. */
export function localTime(value: string | null | undefined): string {
  const instant = new Date(value ?? '')
  return Number.isNaN(instant.getTime())
    ? ''
    : instant.toLocaleString('zh-CN', { hourCycle: 'h23' })
}

/** What the viewer's clock shows at an instant, as YYYY-MM-DDTHH:mm:ss without a zone. */
export function localClockTime(instant: Date): string {
  const offsetMs = instant.getTimezoneOffset() * 60_000
  return new Date(instant.getTime() - offsetMs).toISOString().slice(0, 19)
}

/** The name of the viewer's time zone, by which the service runs their daily plans. */
export function localTimeZone(): string {
  return new Intl.DateTimeFormat().resolvedOptions().timeZone || 'Asia/Shanghai'
}
