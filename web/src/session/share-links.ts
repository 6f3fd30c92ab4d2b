import { SERVICE_ORIGIN_META } from '#bridge/vyr-desktop.ts'

export const monitorShareUrl = (token: string) => shareUrl('monitor', token)

export const evaluationShareUrl = (token: string) => shareUrl('brand-evaluation', token)

/** Links are opened on other computers, where the client's own address means nothing. */
function shareUrl(report: string, token: string): string {
  const service = document.querySelector<HTMLMetaElement>(`meta[name="${SERVICE_ORIGIN_META}"]`)
  return `${service?.content ?? location.origin}/share/${report}/${encodeURIComponent(token)}`
}
