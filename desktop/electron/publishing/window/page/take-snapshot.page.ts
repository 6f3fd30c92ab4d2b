import { isLate, shows } from './host-marks.ts'
import type { PageFunction } from './page-functions.ts'

export default function takeSnapshot(
  { platformKey, href, deadline }: { platformKey: string; href: string; deadline: number },
  runtimeState: PageFunction,
): { value: unknown } {
  if (isLate(deadline)) return { value: { unavailable: 'snapshot-timeout' } }
  if (!shows(href)) return { value: { unavailable: 'document-changed' } }
  try {
    const input = { snapshot: true, snapshotVersion: 2, platformKey }
    return { value: runtimeState('runtime-state', input) }
  } catch {
    return { value: { unavailable: 'snapshot-failed' } }
  }
}
