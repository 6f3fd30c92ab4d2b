/*
 * Renders the onboarding checklist for the signed-in role. The hook supplies the steps with their
 * status and evidence already worked out, and the card only maps them to labels, tones and links.
 * While the hook is busy, the refresh button is disabled and the card is marked as such for
 * assistive technology.
 */
import { Link } from 'react-router'
import { beijingTime } from '../../domain/time/beijing-time.ts'
import { Button } from '../../ui/controls/Button.tsx'
import { Card } from '../../ui/layout/Card.tsx'
import { Chip, type Tone } from '../../ui/status/Chip.tsx'
import type { GuideStep } from './guide-steps.ts'
import { useGuide } from './use-guide.ts'

/**
 * `error` and `attention` share the warning tone, so the label is what tells a failed read from
 * data that needs a look. The Record type makes a status without an entry here a type error.
 */
const GUIDE_STATUS_LABELS: Record<GuideStep['status'], { label: string; tone: Tone }> = {
  loading: { label: '读取中', tone: 'running' },
  error: { label: '未能核对', tone: 'warning' },
  empty: { label: '待准备', tone: 'neutral' },
  known: { label: '已有数据', tone: 'success' },
  attention: { label: '需要核对', tone: 'warning' },
  handoff: { label: '客户端处理', tone: 'info' },
}

/**
 * The keys are the two roles that pass the guard in the component, so the lookup there finds a
 * text.
 */
const SUBTITLES = {
  client: '接着网页端的资料，核对本机授权、发布与监控。',
  user: '从已有的企业资料出发，逐步完成内容准备、发布与效果核对。',
}

/** How far the signed-in account has come. It only reads. */
export function MerchantGuideCard() {
  // Called before the early return, because React needs the same hooks to run on every render.
  const { role, steps, busy, at, refresh } = useGuide()
  if (role !== 'user' && role !== 'client') return null
  // Shown only once `at` is set; until then the footer says that checking is under way.
  const time = beijingTime(at)
  return (
    <Card
      id="checklist"
      aria-busy={busy}
      title="商家上手清单"
      description={SUBTITLES[role]}
      actions={
        <Button kind="quiet" icon="refresh-cw" disabled={busy} onClick={refresh}>
          刷新清单
        </Button>
      }
    >
      <p className="vyr-subbar soft">
        清单只读取当前账号的数据，点击链接后才进入操作；刷新不会生成文章、启用计划、发文或启动付费监控。已有数据不代表质量、平台审核或收录已通过。
      </p>
      <ol className="vyr-rows is-tall">
        {steps.map(({ id, title, detail, status, evidence, links }, index) => (
          <li key={id} className="flex-wrap">
            <div className="min-w-0 flex-1 basis-80">
              <div className="flex items-center gap-2">
                <b>
                  {index + 1}. {title}
                </b>
                <Chip tone={GUIDE_STATUS_LABELS[status].tone}>
                  {GUIDE_STATUS_LABELS[status].label}
                </Chip>
              </div>
              <p className="soft dense">{detail}</p>
              <p className="muted dense" role={status === 'error' ? 'status' : undefined}>
                {evidence}
              </p>
            </div>
            <div className="vyr-actions">
              {links.map(({ to, label }) => (
                <Link key={to} className="vyr-btn-secondary is-s" to={to}>
                  {label}
                </Link>
              ))}
            </div>
          </li>
        ))}
      </ol>
      <p className="cap muted px-5 py-3">
        {at ? `最近核对：${time}（北京时间）` : '正在核对各项资料…'}
        {role === 'user' && ' 平台授权和发文在客户端完成，网页端不判断本机登录状态。'}
      </p>
    </Card>
  )
}
