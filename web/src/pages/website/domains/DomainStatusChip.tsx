import {
  domainRequestLabel,
  type DomainRequest,
} from '../../../contracts/website/domain-request.ts'
import { Chip, type Tone } from '../../../ui/status/Chip.tsx'

const TONES: Partial<Record<string, Tone>> = {
  pending: 'warning',
  processing: 'info',
  completed: 'success',
  rejected: 'danger',
}

export function DomainStatusChip({
  request,
  unknown,
}: {
  request: DomainRequest
  unknown?: string
}) {
  const { status, active } = request
  const isReleased = status === 'completed' && !active
  return (
    <Chip tone={isReleased ? 'neutral' : TONES[status]} data-domain-status={status}>
      {domainRequestLabel(request, unknown)}
    </Chip>
  )
}
