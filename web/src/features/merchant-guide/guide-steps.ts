import type { GuideFacts } from './guide-facts.ts'
import { CLIENT_STEPS, USER_STEPS, type GuideLink, type GuideStepRule } from './guide-step-rules.ts'

export interface GuideStep extends Pick<GuideStepRule, 'id' | 'title' | 'detail' | 'links'> {
  status: 'loading' | 'error' | 'empty' | 'known' | 'attention' | 'handoff'
  /** What the facts show, in one sentence. */
  evidence: string
}

export function buildGuideSteps(role: string, facts: GuideFacts): GuideStep[] {
  return (role === 'client' ? CLIENT_STEPS : USER_STEPS).map((rule) => {
    const { id, title, detail, links } = rule
    return { id, title, detail, links, ...judge(rule, facts) }
  })
}

/** Steps on the desktop never count as done, and never keep the list from being complete. */
export function summarizeGuideSteps(steps: readonly GuideStep[]) {
  const open = steps.filter(({ status }) => status !== 'known')
  const complete = steps.length > 0 && open.every(({ status }) => status === 'handoff')
  const wanting = open.find(({ status }) => status !== 'handoff' && status !== 'loading')
  return {
    done: steps.length - open.length,
    total: steps.length,
    complete,
    next: complete ? undefined : (wanting ?? open[0]),
  }
}

export function primaryGuideLink({ id, links: [first] }: GuideStep): GuideLink {
  if (first) return first
  if (id === 'desktop-login') return { to: '/brand-profile', label: '下载桌面端' }
  if (id === 'engine-login') return { to: '/monitor/evaluation', label: '查看诊断单' }
  return { to: '/guide#checklist', label: '查看上手清单' }
}

function judge(rule: GuideStepRule, all: GuideFacts): Pick<GuideStep, 'status' | 'evidence'> {
  const facts = rule.keys.map((key) => all[key])
  if (facts.some((fact) => fact?.state === 'error')) {
    return { status: 'error', evidence: '暂时无法读取，请刷新或到对应页面核对。' }
  }
  const known = facts.flatMap((fact) =>
    fact?.state === 'known' ? [{ secondary: 0, attention: 0, ...fact }] : [],
  )
  if (known.length < facts.length) return { status: 'loading', evidence: '正在读取当前账号数据…' }
  if (!rule.evidence) {
    return { status: 'handoff', evidence: '在另一端核对，当前清单不推断完成状态。' }
  }
  const evidence = rule.evidence(...known)
  if (known.some(({ attention }) => attention > 0)) return { status: 'attention', evidence }
  const isDone = rule.isDone?.(...known) ?? known.every(({ count }) => count > 0)
  return { status: isDone ? 'known' : 'empty', evidence }
}
