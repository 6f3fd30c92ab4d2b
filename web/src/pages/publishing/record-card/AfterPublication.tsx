import { useState } from 'react'
import type { PlatformKey } from '#bridge/platforms.ts'
import type { PublishTaskRecord } from '../../../contracts/publishing/publishing-task.ts'
import { Icon } from '../../../ui/Icon.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { formatRecordTime } from '../tasks/task-times.ts'
import { PublicationAccessPanel } from './PublicationAccessPanel.tsx'
import { recheckBadge, recheckTimeline } from './rechecks.ts'

const PUBLIC_ACCESS_ADVICE: Partial<Record<PlatformKey, string>> = {
  xiaohongshu:
    '小红书当前保存的是笔记对应地址。请在平台后台打开原笔记，使用平台生成的查看或分享入口；公开网页可能要求另行登录。',
  zhihu: '知乎可能先进行浏览器安全验证。请用正常浏览器按平台提示访问，再在原账号后台核对作品状态。',
  toutiao: '头条可能先进行浏览器安全验证。请用正常浏览器等待页面加载，再在原账号后台核对作品状态。',
}

const LOOKS = {
  alive: { tone: 'success', icon: 'circle-check' },
  gone: { tone: 'danger', icon: 'circle-x' },
  unknown: { tone: 'warning', icon: 'triangle-alert' },
  planned: { tone: 'neutral', icon: 'clock' },
} as const

export function RecheckChip({ task }: { task: PublishTaskRecord }) {
  const badge = recheckBadge(task)
  if (!badge) return null
  return (
    <>
      <Chip {...LOOKS[badge.state ?? 'planned']}>{badge.label}</Chip>
      {badge.time && (
        <span className="cap muted">{`复查于 ${formatRecordTime(badge.time).short}`}</span>
      )}
    </>
  )
}

/** What has become of a post. It only looks, and asks the service nothing until it is unfolded. */
export function AfterPublication({ task }: { task: PublishTaskRecord }) {
  const [isOpen, setOpen] = useState(false)
  const badge = recheckBadge(task)
  if (!badge && !task.publishedUrl) return null
  const advice = PUBLIC_ACCESS_ADVICE[task.platformKey] ?? '打不开时请先在平台后台核对作品。'

  return (
    <details
      className="vyr-publish-checks"
      onToggle={({ currentTarget }) => setOpen(currentTarget.open)}
    >
      <summary>{badge ? '链接响应检查与存活复查' : '链接响应检查与访问说明'}</summary>
      <div className="cap grid gap-2">
        {task.publishedUrl && isOpen && (
          <PublicationAccessPanel key={task.publishedUrl} task={task} />
        )}
        {task.publishedUrl && (
          <p className="muted">{`发布结果已登记，公开链接未单独核验。${advice}`}</p>
        )}
        {badge?.weightNote && <p className="muted">{badge.weightNote}</p>}
        {badge && (
          <ol>
            {recheckTimeline(task).map(({ node, state, times, finding, extras }) => (
              <li key={node} className={`is-${state ?? 'planned'}`}>
                <Icon name={LOOKS[state ?? 'planned'].icon} />
                <p>
                  <b>{`第 ${node} 天`}</b> {finding}
                </p>
                <p className="muted">{[times, ...extras].join('\n')}</p>
              </li>
            ))}
            <li>
              <Icon name="minus" />
              <p>
                <b>搜索收录</b> 未覆盖
              </p>
              <p className="muted">本产品没有搜索索引查询通道，搜索收录状态不在检测范围内。</p>
            </li>
          </ol>
        )}
      </div>
    </details>
  )
}
