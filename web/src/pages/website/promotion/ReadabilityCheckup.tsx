import { Link } from 'react-router'
import type { PromotionReceipt } from '../../../contracts/website/promotion.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { READABILITY_STATE_LABELS, readabilityItems, type Guidance } from './readability.ts'

const TONES = { pass: 'success', fail: 'danger', unknown: 'neutral' } as const
const ACCOUNT_MANAGERS = ['agent', 'partner', 'platform']

interface ReadabilityCheckupProps {
  receipt: PromotionReceipt | undefined
  /** Its request is on its way. */
  busy: boolean
  disabled: boolean
  userRole: string
  onRun: () => void
}

/** How well AI engines can read the published website. */
export function ReadabilityCheckup(props: ReadabilityCheckupProps) {
  const { receipt, busy, disabled, userRole, onRun } = props
  const report = receipt?.readability
  const isRunning = busy || receipt?.status === 'running'
  const label = report ? '重新检测' : '开始检测'

  return (
    <Card
      data-website-checkup
      title="官网 AI 可读性体检"
      description={
        report ? `上次检测 ${localTime(receipt.checkedAt || receipt.completedAt)}` : '尚未检测'
      }
      actions={
        <Button icon="activity" busy={isRunning} disabled={disabled} onClick={onRun}>
          {isRunning ? '检测中…' : label}
        </Button>
      }
    >
      {report && (
        <ul className="vyr-rows">
          {readabilityItems(report).map(({ key, name, state, fact, guidance }) => (
            <li key={key} data-readability-item={key} data-readability-state={state}>
              <span className="w-40 flex-none">{name}</span>
              <span className="flex w-20 flex-none">
                <Chip tone={TONES[state]}>{READABILITY_STATE_LABELS[state]}</Chip>
              </span>
              <div className="dense min-w-0">
                {fact}
                {guidance && <Advice guidance={guidance} userRole={userRole} />}
              </div>
            </li>
          ))}
        </ul>
      )}
      <p className="vyr-card-body muted dense">
        {report
          ? '本报告只检测公开可访问的原始页面，不含 JS 渲染后的内容；证书细节与 JSON-LD 内容合法性未纳入检测。未覆盖表示本次未能确认，不代表存在问题。'
          : '点击开始检测，查看官网对 AI 搜索引擎的可读性（公开可达性、爬虫放行、sitemap、llms.txt、正文可读与结构化数据）。'}
      </p>
    </Card>
  )
}

function Advice({ guidance, userRole }: { guidance: Guidance; userRole: string }) {
  switch (guidance) {
    case 'account':
      return (
        <p className="soft">
          该问题与账号状态有关，无法在官网设置中直接处理，请联系为您开通账号的服务商处理。
          {ACCOUNT_MANAGERS.includes(userRole) && (
            <Link to="/account-management">前往账号中心</Link>
          )}
        </p>
      )
    case 'content':
      return (
        <p className="soft">
          首页正文内容偏少，可完善企业简介与官网内容后重新检测。
          <Link to="/website?tab=design">完善官网内容</Link>
        </p>
      )
    case 'publish':
      return (
        <p className="soft">
          官网尚未发布，请先完成预览与发布。<Link to="/website/preview">统一预览与发布</Link>
        </p>
      )
    case 'platform':
      return (
        <p className="soft" data-readability-platform>
          平台生成 · 由平台侧处理
        </p>
      )
  }
}
