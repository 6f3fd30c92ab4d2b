import { domainRequestLabel, type DomainRequest } from '../../contracts/website/domain-request.ts'
import { Chip, type Tone } from '../../ui/status/Chip.tsx'

const TONES: Partial<Record<string, Tone>> = {
  pending: 'warning',
  processing: 'info',
  completed: 'success',
  rejected: 'danger',
}

interface DomainStatusChipProps {
  request: DomainRequest
  /** Stands before the label. */
  prefix?: string
  /** The label of a status that the console doesn't know. */
  unknown?: string
}

export function DomainStatusChip({ request, prefix, unknown }: DomainStatusChipProps) {
  const { status, active } = request
  const isReleased = status === 'completed' && !active
  return (
    <Chip tone={isReleased ? 'neutral' : TONES[status]} data-domain-status={status}>
      {prefix}
      {domainRequestLabel(request, unknown)}
    </Chip>
  )
}
