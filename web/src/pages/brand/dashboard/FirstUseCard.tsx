import { useState } from 'react'
import { Link } from 'react-router'
import {
  primaryGuideLink,
  summarizeGuideSteps,
} from '../../../features/merchant-guide/guide-steps.ts'
import { MerchantGuideNextLink } from '../../../features/merchant-guide/MerchantGuideNextLink.tsx'
import { useGuide } from '../../../features/merchant-guide/use-guide.ts'
import { currentOwner } from '../../../session/owner.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { StepDashes } from '../../../ui/status/StepDashes.tsx'

/** The next step of the checklist, for as long as there is one. */
export function FirstUseCard() {
  const { role, steps, busy } = useGuide()
  const [collapsed, setCollapsed] = useCollapsed(currentOwner().userId)
  if (role !== 'user') return null
  const { done, total, next } = summarizeGuideSteps(steps)

  if (collapsed || busy || !next) {
    return (
      <div className="vyr-actions">
        <MerchantGuideNextLink />
        {collapsed && (
          <Button small kind="quiet" onClick={() => setCollapsed(false)}>
            展开首用卡
          </Button>
        )}
      </div>
    )
  }
  const link = primaryGuideLink(next)
  return (
    <Card
      className="flex flex-wrap items-center gap-x-6 gap-y-3 px-5 py-4"
      aria-label="商家首用引导"
    >
      <div className="min-w-0 flex-1 basis-96">
        <div className="flex flex-wrap items-baseline gap-x-2">
          <h2 className="text-base font-semibold">商家首用引导</h2>
          <span className="muted dense">
            进度 {done}/{total} · 下一步：{next.title}
          </span>
        </div>
        <p className="soft dense">{next.detail}</p>
        <p className="cap muted">{next.evidence}</p>
      </div>
      <progress className="sr-only" aria-label="首用引导进度" value={done} max={total} />
      <StepDashes done={done} total={total} />
      <div className="vyr-actions">
        <Button kind="quiet" onClick={() => setCollapsed(true)}>
          收起
        </Button>
        <Link className="vyr-btn-secondary" to="/guide#checklist">
          查看完整清单
        </Link>
        <Link className="vyr-btn-primary" to={link.to}>
          {link.label}
        </Link>
      </div>
    </Card>
  )
}

function useCollapsed(userId: string) {
  const key = `vyr-first-use-collapsed:${userId}`
  const [collapsed, setCollapsed] = useState(() => localStorage.getItem(key) === '1')
  const change = (next: boolean) => {
    setCollapsed(next)
    try {
      localStorage.setItem(key, next ? '1' : '0')
    } catch {
      // Then the choice lasts for this visit only.
    }
  }
  return [collapsed, change] as const
}
