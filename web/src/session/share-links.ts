import { SERVICE_ORIGIN_META } from '#bridge/vyr-desktop.ts'

export const monitorShareUrl = (token: string) => shareUrl('monitor', token)

export const evaluationShareUrl = (token: string) => shareUrl('brand-evaluation', token)

function shareUrl(report: string, token: string): string {
  return publicUrl(`/share/${report}/${encodeURIComponent(token)}`)
}

/** Links are opened on other computers, where the client's own address means nothing. */
export function publicUrl(path: string): string {
  const service = document.querySelector<HTMLMetaElement>(`meta[name="${SERVICE_ORIGIN_META}"]`)
  return (service?.content ?? location.origin) + path
}
