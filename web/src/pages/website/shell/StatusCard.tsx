import { Link } from 'react-router'
import { localTime } from '../../../domain/time/local-time.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { useCopied } from '../../../ui/hooks/use-copied.ts'
import type { TickedResource } from '../../../ui/hooks/use-ticked-resource.ts'
import { Chip } from '../../../ui/status/Chip.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { addressToCopy, isPublished, liveAddress, type WebsiteStatus } from './website-status.ts'

const COPIED_MS = 2000
const COPY_FAILED = '复制网址失败，请直接点击链接打开'

interface StatusCardProps {
  status: TickedResource<WebsiteStatus>
  isDesignTab: boolean
}

export function StatusCard({ status, isDesignTab }: StatusCardProps) {
  const site = status.error ? undefined : status.data
  const published = site !== undefined && isPublished(site)
  const address = published ? liveAddress(site.domain, site.siteUrl) : ''
  const look = (isMain: boolean) => (isMain ? 'vyr-btn-primary' : 'vyr-btn-secondary')

  return (
    <section
      className="vyr-card vyr-website-status"
      data-website-status={published ? 'live' : 'unpublished'}
    >
      <dl>
        <div>
          <dt>官网运行状态</dt>
          <dd className="min-w-20">
            <StateChip status={status} published={published} />
          </dd>
        </div>
        {address && (
          <div>
            <dt>线上访问地址</dt>
            <dd>
              <a className="truncate" href={address} target="_blank" rel="noreferrer">
                {site?.domain || '平台默认站点'}
              </a>
              <CopyButton text={addressToCopy(address)} />
            </dd>
          </div>
        )}
        <div>
          <dt>最近发布</dt>
          <dd className="num">
            {localTime(site?.generatedAt) || localTime(site?.updatedAt) || '—'}
          </dd>
        </div>
      </dl>
      <div className="vyr-actions">
        <Link className="vyr-btn-quiet" to="/brand-profile">
          品牌与联系方式
        </Link>
        {!isDesignTab && (
          <Link className={look(!published)} to="/website?tab=design">
            {published ? 'AI 设计工作台' : 'AI 生成官网'}
          </Link>
        )}
        <Link className={look(published)} to="/website/preview">
          统一预览与发布
        </Link>
        {address && (
          <a className="vyr-btn-secondary" href={address} target="_blank" rel="noreferrer">
            访问官网
          </a>
        )}
      </div>
    </section>
  )
}

function StateChip({
  status,
  published,
}: Pick<StatusCardProps, 'status'> & { published: boolean }) {
  if (status.reading) return <Chip tone="running">加载中…</Chip>
  if (status.error) return <Chip tone="danger">读取失败</Chip>
  return published ? <Chip tone="success">已发布</Chip> : <Chip tone="neutral">未发布</Chip>
}

function CopyButton({ text }: { text: string }) {
  const { copied, copy, dismiss } = useCopied(COPIED_MS)
  return (
    <>
      <Button small kind="quiet" icon={copied?.ok ? 'check' : 'copy'} onClick={() => copy(text)}>
        {copied?.ok ? '已复制' : '复制网址'}
      </Button>
      <InlineMessage
        ok={false}
        text={copied?.ok === false ? COPY_FAILED : ''}
        onDismiss={dismiss}
      />
    </>
  )
}
