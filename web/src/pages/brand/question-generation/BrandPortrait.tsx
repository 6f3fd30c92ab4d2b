import { Link } from 'react-router'
import { brandFormValues, type BrandProfile } from '../../../contracts/brand/brand-profile.ts'
import type { Resource } from '../../../ui/hooks/use-resource.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { Fact, Facts } from '../../../ui/layout/Facts.tsx'
import { Note } from '../../../ui/status/Note.tsx'

const ROWS = [
  ['brandName', '品牌名'],
  ['companyName', '公司名'],
  ['industry', '所属行业'],
  ['description', '企业简介'],
  ['targetCustomers', '目标客户'],
  ['competitors', '竞争对手'],
] as const

const SHOWN_CHARACTERS = 280

interface BrandPortraitProps {
  profile: Resource<BrandProfile>
  locked: boolean
}

/** What the model will know about the brand. */
export function BrandPortrait({ profile, locked }: BrandPortraitProps) {
  const values = brandFormValues(profile.data)
  const rows = ROWS.map(([key, label]) => ({ label, text: values[key].trim() })).filter(
    ({ text }) => text !== '',
  )
  const isVague = values.industry.trim() === '' && values.description.trim() === ''
  return (
    <Card padded className="wide:col-span-4" title="本次将使用的企业画像">
      <div className="grid gap-3">
        {profile.loading && <p className="muted">正在读取品牌配置…</p>}
        {rows.length > 0 && (
          <Facts>
            {rows.map(({ label, text }) => (
              <Fact key={label} label={label}>
                {text.slice(0, SHOWN_CHARACTERS)}
                {text.length > SHOWN_CHARACTERS && '…'}
              </Fact>
            ))}
          </Facts>
        )}
        {profile.data && isVague && (
          <Note tone="warning">
            {rows.length > 0
              ? '所属行业或企业简介仍空，生成贴合度会受限。'
              : '品牌配置几乎为空；生成仍可进行，但提问词会偏泛化。建议先填写所属行业与企业简介。'}
          </Note>
        )}
        <p className="cap muted">
          服务端会在扣费前冻结品牌名、公司名、所属行业、企业简介、目标客户与竞争对手进模型输入与幂等指纹；本页只展示，不另收费。
        </p>
        <Link className="dense" inert={locked} to="/brand-profile">
          去品牌与联系方式完善
        </Link>
      </div>
    </Card>
  )
}
