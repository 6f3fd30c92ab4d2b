import type { PromotionStatus } from '../../../contracts/website/promotion.ts'
import { getSessionUser } from '../../../session/session-store.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Radio } from '../../../ui/controls/Radio.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { Fact } from '../../../ui/layout/Facts.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { OvertakenNote } from '../shell/OvertakenNote.tsx'
import { openHttpsLink } from './open-https-link.ts'
import { PromotionGuides } from './PromotionGuides.tsx'
import { PromotionReceipts } from './PromotionReceipts.tsx'
import { AutomationSettings, PublicAddresses } from './PromotionSettings.tsx'
import { ReadabilityCheckup } from './ReadabilityCheckup.tsx'
import { usePromotion } from './use-promotion.ts'
import { VerificationSettings } from './VerificationSettings.tsx'

const PROMOTION_ACTIONS = [
  ['generate', '生成 Sitemap/Robots'],
  ['check', '检测公开文件'],
  ['baidu', '推送到百度'],
  ['indexnow', '推送 IndexNow'],
] as const

const BAIDU_SCOPES = [
  ['new', '仅未确认成功的新链接（默认）'],
  ['all', '全量重推当前已发布 URL'],
] as const

interface WebsitePromotionPanelProps {
  tick: number
  disabled?: boolean
  /** The website is published. */
  generated?: boolean
}

/** Helps search engines and AI crawlers find the website under the user's own domain. */
export function WebsitePromotionPanel(props: WebsitePromotionPanelProps) {
  const { tick, disabled = false, generated = false } = props
  const promotion = usePromotion(tick, disabled)
  const { status, form, busy, locked, message, loadError, running } = promotion
  const editor = form &&
    status && {
      form,
      status,
      locked: locked || promotion.edit.showsNewer,
      onEdit: promotion.change,
      onSave: promotion.savePromotionSettings,
      onCopy: promotion.copy,
    }

  return (
    <div data-website-promotion aria-busy={busy} className="vyr-cols">
      <Card
        title="网站推广"
        description="生成搜索引擎收录文件，提交到对应搜索平台，提升 AI 引擎发现官网内容的概率"
        actions={
          <Button kind="quiet" icon="refresh-cw" disabled={busy} onClick={promotion.refresh}>
            刷新
          </Button>
        }
      >
        {promotion.loading && <EmptyState loading text="加载中…" />}
        {status && <Figures status={status} />}
        {status && <Actions promotion={promotion} />}
      </Card>
      {editor && (
        <>
          <AutomationSettings {...editor} />
          <VerificationSettings {...editor} />
          <PublicAddresses {...editor} />
          <PromotionReceipts status={status} />
          {generated && (
            <ReadabilityCheckup
              receipt={status.lastReadability}
              busy={running === 'readability'}
              disabled={promotion.checkupLocked}
              userRole={getSessionUser()?.role ?? ''}
              onRun={() => promotion.runPromotionAction('readability')}
            />
          )}
          <PromotionGuides guides={status.guides} />
        </>
      )}
      {/* The tab is several screens long, and has buttons all the way down. */}
      <div className="pointer-events-none sticky bottom-4 z-(--z-sticky) grid gap-2 justify-self-center rounded-lg border border-line-strong bg-raised px-5 py-2.5 shadow-(--shadow-bar) empty:hidden has-[button]:pointer-events-auto">
        <InlineMessage {...message} />
        <InlineMessage {...loadError} />
        <OvertakenNote edit={promotion.edit} disabled={busy} />
      </div>
    </div>
  )
}

function Figures({ status }: { status: PromotionStatus }) {
  const { domain, domainRequired, urlCount, sitemapUrl } = status
  return (
    <div className="vyr-card-body grid gap-4 border-b border-line">
      {domainRequired && (
        <Note tone="warning">
          <b>使用网站推广功能前，需要先配置自己的域名地址</b>
          <p>
            搜索资源平台、站点验证、Sitemap 提交、IndexNow Key
            验证都要求使用可验证的自有域名，不能使用系统临时预览地址。
          </p>
        </Note>
      )}
      <dl className="vyr-facts is-across sm:grid-cols-[repeat(4,auto)_minmax(0,auto)]">
        <Fact label="自有域名">
          <b className={domainRequired ? 'text-warning' : undefined}>{domain || '未配置'}</b>
        </Fact>
        <Fact label="可提交 URL">{urlCount}</Fact>
        <Fact label="百度已确认">{status.baiduPushedCount}</Fact>
        <Fact label="待推新链接">{status.baiduNewUrlCount ?? urlCount}</Fact>
        <Fact label="Sitemap">
          <button
            type="button"
            className="block max-w-full truncate enabled:text-accent"
            title={sitemapUrl}
            disabled={!sitemapUrl}
            onClick={() => openHttpsLink(sitemapUrl)}
          >
            {sitemapUrl || '待配置域名'}
          </button>
        </Fact>
      </dl>
    </div>
  )
}

function Actions({ promotion }: { promotion: ReturnType<typeof usePromotion> }) {
  const { scope, running } = promotion
  return (
    <div className="vyr-card-body grid gap-4">
      <fieldset disabled={promotion.scopeLocked}>
        <legend className="dense font-semibold">百度推送范围</legend>
        <div className="my-1 flex flex-wrap gap-x-6">
          {BAIDU_SCOPES.map(([value, label]) => (
            <Radio
              key={value}
              name="baidu-scope"
              checked={scope === value}
              onChange={() => promotion.setScope(value)}
            >
              {label}
            </Radio>
          ))}
        </div>
        <p className="muted cap">
          默认跳过账本中已确认接受的链接，节省百度配额；更换绑定域名会清空账本。单次仍按最多 2000
          条分批。
        </p>
      </fieldset>
      <div className="vyr-actions">
        {PROMOTION_ACTIONS.map(([key, label]) => (
          <Button
            key={key}
            busy={running === key}
            disabled={promotion.actionsLocked}
            onClick={() => promotion.runPromotionAction(key)}
          >
            {key === 'baidu' && scope === 'all' ? `${label}（全量）` : label}
          </Button>
        ))}
      </div>
    </div>
  )
}
