import { PlatformCatalogue, platformDisplayName } from '../../../domain/platform-catalogue.ts'
import { PlatformMark } from '../../../ui/layout/IdentityMark.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'

export const STATUS_LABELS = { active: '已绑定', expired: '已过期', unbound: '未绑定' }

export function AccountStatusBadge({ status }: { status: keyof typeof STATUS_LABELS }) {
  const isActive = status === 'active'
  return (
    <Chip tone={isActive ? 'success' : 'danger'} look={isActive ? 'bare' : undefined}>
      {STATUS_LABELS[status]}
    </Chip>
  )
}

export function PlatformName({ platformKey }: { platformKey: string }) {
  const platform = PlatformCatalogue.find(({ key }) => key === platformKey)
  return (
    <span className="inline-flex items-center gap-2 align-middle whitespace-nowrap">
      {platform && <PlatformMark icon={platform.icon} color={platform.color} />}
      {platformDisplayName(platformKey)}
    </span>
  )
}
