import type { IconName } from '../../../ui/Icon.tsx'
import { Chip, type Tone } from '../../../ui/status/Chip.tsx'
import type { Presentation } from './task-status.ts'

const LOOKS: Record<Presentation['key'], { tone: Tone; icon?: IconName }> = {
  archived: { tone: 'neutral' },
  cancelled: { tone: 'neutral' },
  published: { tone: 'success' },
  pending: { tone: 'neutral', icon: 'clock' },
  verifying: { tone: 'info' },
  reviewing: { tone: 'info' },
  attention: { tone: 'warning' },
  publishing: { tone: 'running' },
}

export function StatusChip({ status }: { status: Presentation }) {
  return <Chip {...LOOKS[status.attention ? 'attention' : status.key]}>{status.label}</Chip>
}
