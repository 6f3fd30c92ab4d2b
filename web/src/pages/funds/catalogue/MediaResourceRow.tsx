import type { AdminMediaResource } from '../../../contracts/official-media/catalog.ts'
import { MEDIA_CATEGORIES } from '../../../contracts/official-media/labels.ts'
import type { MediaVerification } from '../../../contracts/official-media/media-profile.ts'
import { dotted } from '../../../domain/text/phrases.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { MediaLink, yuan } from '../media-widgets.tsx'

interface MediaResourceRowProps {
  resource: AdminMediaResource
  locked: boolean
  onEdit: () => void
}

export function MediaResourceRow({ resource, locked, onEdit }: MediaResourceRowProps) {
  const { name, verification, enabled, category, platform, area, remark } = resource
  const origin = dotted(verification?.domain, verification?.flags.join('、'), platform, area)
  const placements = resource.placementPrices.map(
    ({ label, purchase, amount }) => `${label} 采${yuan(purchase)} / 售${yuan(amount)}`,
  )
  return (
    <li>
      <div className="grid min-w-0 flex-1 gap-0.5 py-1 wrap-anywhere">
        <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <b>{name}</b>
          {verification && (
            <Chip title={describeVerification(verification)}>{verification.badge}</Chip>
          )}
          <Chip>{MEDIA_CATEGORIES[category].label}</Chip>
          <Chip tone={enabled ? 'success' : 'danger'} look={enabled ? 'bare' : undefined}>
            {enabled ? '启用' : '停用'}
          </Chip>
        </div>
        <p className="cap flex flex-wrap gap-x-3">
          <span className="muted">{origin || '未设置平台或地区'}</span>
          {remark && <span className="soft">{remark}</span>}
          <MediaLink address={resource.caseLink}>案例链接</MediaLink>
          <MediaLink address={resource.entranceLink}>入口链接</MediaLink>
        </p>
        {placements.length > 0 && <p className="soft cap num">{dotted(...placements)}</p>}
      </div>
      <div className="num grid flex-none text-right">
        <b>售价 {yuan(resource.amount)}</b>
        <span className="muted cap">
          {dotted(`采购价 ${yuan(resource.purchase)}`, `差价 ${yuan(resource.markup)}`)}
        </span>
      </div>
      <Button small kind="quiet" disabled={locked} onClick={onEdit}>
        编辑
      </Button>
    </li>
  )
}

function describeVerification({ badge, domain, flags }: MediaVerification): string {
  const grounds = flags.join('、')
  return dotted(badge, domain && `域名：${domain}`, grounds && `核验依据：${grounds}`)
}
