import type { PromotionStatus } from '../../../contracts/website/promotion.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Field, Input } from '../../../ui/controls/Field.tsx'
import { Icon } from '../../../ui/Icon.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { Fact, Facts } from '../../../ui/layout/Facts.tsx'
import type { PromotionSettingsForm } from './promotion-form.ts'

export interface PromotionEditorProps {
  form: PromotionSettingsForm
  status: PromotionStatus
  locked: boolean
  onEdit: (change: Partial<PromotionSettingsForm>) => void
  /** Sends the whole form, whichever card asks. */
  onSave: () => void
  onCopy: (text: string, notice?: string) => void
}

export function AutomationSettings({ form, status, locked, onEdit, onSave }: PromotionEditorProps) {
  return (
    <Card padded title="自动化配置">
      <fieldset className="vyr-form-grid" disabled={locked}>
        <Field label="百度站点域名">
          <Input
            value={form.baiduSite}
            placeholder="example.com"
            onChange={({ target }) => onEdit({ baiduSite: target.value })}
          />
        </Field>
        <Field
          label="百度主动推送 Token"
          hint={!status.domainRequired && '百度官方推送接口使用 HTTP；仅填写该站点专用 Token。'}
        >
          <Input
            type="password"
            autoComplete="new-password"
            value={form.baiduToken}
            placeholder={status.hasBaiduToken ? '已保存，留空不修改' : '从百度资源平台复制'}
            onChange={({ target }) => onEdit({ baiduToken: target.value })}
          />
        </Field>
        <Field label="IndexNow Key">
          <Input
            value={form.indexNowKey}
            placeholder="填写后自动生成 key.txt"
            onChange={({ target }) => onEdit({ indexNowKey: target.value })}
          />
        </Field>
        <div className="col-span-full">
          <Button onClick={onSave}>保存推广配置</Button>
        </div>
      </fieldset>
    </Card>
  )
}

export function PublicAddresses({ form, status, onCopy }: PromotionEditorProps) {
  const { domain } = status
  const addresses = [
    ['官网首页', status.siteUrl],
    ['Sitemap', status.sitemapUrl],
    ['Robots', status.robotsUrl],
    ['IndexNow验证文件', domain && form.indexNowKey && `https://${domain}/${form.indexNowKey}.txt`],
  ] as const
  return (
    <Card padded title="公开地址">
      <Facts>
        {addresses.map(([label, address]) => (
          <Fact key={label} label={label}>
            <button
              type="button"
              className="inline-flex items-center gap-2 text-left enabled:hover:text-accent"
              disabled={!address}
              onClick={() => onCopy(address)}
            >
              {address || '待配置'}
              {address && <Icon name="copy" size={14} />}
            </button>
          </Fact>
        ))}
      </Facts>
    </Card>
  )
}
