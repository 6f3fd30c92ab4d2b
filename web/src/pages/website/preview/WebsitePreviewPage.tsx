import { useState } from 'react'
import { Link } from 'react-router'
import { Button } from '../../../ui/controls/Button.tsx'
import { Segment } from '../../../ui/controls/Segment.tsx'
import { useConfirm } from '../../../ui/dialogs/ConfirmDialog.tsx'
import { TOUCHES_NOTHING, useAction } from '../../../ui/hooks/use-action.ts'
import { useRequestKey } from '../../../ui/hooks/use-request-key.ts'
import { BackLink } from '../../../ui/layout/BackLink.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { liveAddress } from '../shell/website-status.ts'
import { publishPreview } from './publish-preview.ts'
import { loadSavedPreview, readPages, type SavedPreview } from './saved-preview.ts'
import { SiteFrame } from './SiteFrame.tsx'
import { useSitePage } from './use-site-page.ts'
import '../website.css'

const PREVIEW_SOURCE_LINKS = new Map([
  ['banners', { label: 'Banner轮播', to: '/website?tab=banners' }],
  ['products', { label: '产品服务', to: '/website?tab=categories' }],
  ['profile', { label: '企业简介', to: '/website?tab=about' }],
  ['gallery', { label: '企业风采', to: '/website?tab=gallery' }],
  ['videos', { label: '视频展示', to: '/website?tab=videos' }],
  ['links', { label: '友情链接', to: '/website?tab=links' }],
  ['articles', { label: '已发资讯', to: '/generation/articles?state=website' }],
])

const SIZES = [
  { value: 'computer', label: '电脑宽屏' },
  { value: 'phone', label: '手机 · 最宽 390px' },
] as const

/** Shows the site as it would go live, and publishes exactly that. */
export function WebsitePreviewPage() {
  const [slug, setSlug] = useState('home')
  const [size, setSize] = useState<'computer' | 'phone'>('computer')
  const [outdated, setOutdated] = useState<SavedPreview>()
  // As long as this preview is on screen, pressing again repeats the same request.
  const action = useAction(TOUCHES_NOTHING)
  const requestKey = useRequestKey()
  const { confirm, dialog } = useConfirm()
  const preview = useSitePage({
    key: `website-preview ${slug}`,
    load: (signal) => loadSavedPreview(slug, signal),
    failure: '官网预览加载失败',
  })
  const shown = preview.current?.reply === outdated ? undefined : preview.current
  const reply = shown?.reply
  const publishing = action.running === 'publish'

  const publish = async (seen: SavedPreview) => {
    const message = '确认发布已预览的官网内容与版式？普通内容更新免费，不重复收取生成算力。'
    if (!(await confirm({ title: '发布官网', message, confirmLabel: '发布' }))) return
    await action.run(
      '发布结果未确认，可重试原发布',
      async (step) => {
        const { previewToken } = seen
        await publishPreview(step, {
          previewToken,
          idempotencyKey: requestKey.keyFor(previewToken),
          onOutdated: () => setOutdated(seen),
        })
        requestKey.done()
        preview.reload()
        return '官网已发布，未扣除生成算力。'
      },
      'publish',
    )
  }
  const load = (page: string) => {
    if (action.error) action.dismiss()
    if (page === slug) preview.reload()
    else setSlug(page)
  }

  return (
    <div className="grid grid-cols-1 gap-4" data-website-unified-preview>
      <PageHeader
        topic={<BackLink to="/website">返回官网管理</BackLink>}
        title="官网统一预览与发布"
        description="汇集各菜单已保存内容与 AI 设计版式做最终上线前核验；普通内容同步免费发布，不扣生成算力。"
        actions={
          <>
            <Link className="vyr-btn-quiet" to="/website?tab=design">
              调整版式与顺序
            </Link>
            <Button icon="refresh-cw" disabled={publishing} onClick={() => load(slug)}>
              刷新预览
            </Button>
            <Button
              kind="primary"
              busy={publishing}
              disabled={!reply?.previewToken || reply.pendingChanges === false}
              onClick={() => reply && void publish(reply)}
            >
              {publishing ? '正在发布…' : '发布已预览内容（免费）'}
            </Button>
          </>
        }
      />
      <InlineMessage {...action.message} />
      <InlineMessage ok={false} text={preview.error} />
      <div className="vyr-actions min-h-7 justify-between">
        {reply && <Overview reply={reply} />}
      </div>
      <section className="vyr-card overflow-hidden">
        <div className="vyr-card-head justify-between">
          <div className="vyr-actions" role="group" aria-label="预览页面切换">
            {(reply?.pages ?? readPages(undefined)).map((page) => (
              <button
                key={page.slug}
                type="button"
                className="vyr-website-pill"
                aria-pressed={page.slug === slug}
                disabled={publishing}
                onClick={() => page.slug !== slug && load(page.slug)}
              >
                {page.title}
              </button>
            ))}
          </div>
          <Segment label="预览尺寸切换" options={SIZES} value={size} onChange={setSize} />
        </div>
        <SiteFrame
          title="官网统一预览"
          className="h-[max(420px,100vh-270px)]"
          document={shown?.document}
          mobile={size === 'phone'}
          placeholder={preview.loading && '正在加载统一预览画面…'}
        />
      </section>
      {dialog}
    </div>
  )
}

function Overview({ reply }: { reply: SavedPreview }) {
  const { design, publishedRevision, pendingChanges, domain, sources } = reply
  return (
    <>
      <div className="vyr-actions">
        <Chip>{`${design ? 'AI 官网' : '基础官网'} · 线上版本 v${publishedRevision}`}</Chip>
        <Chip tone={pendingChanges ? 'warning' : 'success'}>
          {pendingChanges ? '有待发布更新' : '与线上内容一致'}
        </Chip>
        {publishedRevision !== '' && publishedRevision !== '0' && (
          <a className="dense" href={liveAddress(domain)} target="_blank" rel="noreferrer">
            访问已发布官网
          </a>
        )}
      </div>
      <nav className="flex flex-wrap gap-1" aria-label="官网内容源概览">
        {Object.entries(sources).map(([key, value]) => {
          const { label, to } = PREVIEW_SOURCE_LINKS.get(key) ?? { label: key, to: '/website' }
          const filled = value ? '已填写' : '未填写'
          return (
            <Link key={key} className="vyr-website-pill" to={to} title={`点击前往管理${label}`}>
              {label} <b className="num">{typeof value === 'boolean' ? filled : String(value)}</b>
            </Link>
          )
        })}
      </nav>
    </>
  )
}
