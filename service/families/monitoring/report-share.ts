import type { Store } from '../../store.ts'

/** A link with which anyone reads a report. */
export interface ReportShare {
  token: string
  createdAt: string
  /** Null while it holds until it is revoked. */
  expiresAt: string | null
}

/** The link to a monitoring task or an evaluation, while it holds. */
export function reportShareOf(store: Store, reportId: string): ReportShare | undefined {
  const share = store.reportShares.get(reportId)
  const hasEnded = share?.expiresAt && Date.parse(share.expiresAt) <= store.now().getTime()
  return hasEnded ? undefined : share
}
