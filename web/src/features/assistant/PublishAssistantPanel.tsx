import { useEffect, useState } from 'react'
import type { PublishingFacet } from '#bridge/publishing-channel.ts'
import { getSessionUser } from '../../session/session-store.ts'
import { readTabRecord, writeTabRecord } from '../../session/tab-storage.ts'
import { Button } from '../../ui/controls/Button.tsx'
import { Chip } from '../../ui/status/Chip.tsx'
import { classNames } from '../../ui/class-names.ts'
import { Icon } from '../../ui/Icon.tsx'
import { AssistantActivity } from './AssistantActivity.tsx'
import { AssistantSettings } from './AssistantSettings.tsx'
import { desktopBridge } from '../../session/bridge.ts'
import { usePublishingQueue } from '../publishing-queue/publishing-queue.tsx'
import type { PublishingQueueSnapshot } from '../publishing-queue/publishing-snapshots.ts'
import { useAssistantSettings, type AssistantChoices } from './use-assistant-settings.ts'
import './assistant.css'

/** Starts and stops the host's publishing queue and shows what it is doing. */
export function PublishAssistantPanel() {
  const publishing = desktopBridge()?.publishing
  if (!publishing?.queueStatus || getSessionUser()?.role !== 'client') return null
  return <Assistant publishing={publishing} />
}

function Assistant({ publishing }: { publishing: PublishingFacet }) {
  const { state, error, busy, action } = usePublishingQueue()
  const choices = useAssistantSettings(publishing)
  const [collapsed, setCollapsed] = useCollapsed()
  const running = state?.enabled ?? false
  const hasSettings = !running && publishing.automaticSubmission
  const { badge, subtitle } = describeQueue(state, error)
  useEffect(stayOffTop, [])

  return (
    <section
      className={classNames('vyr-card vyr-assistant', running && 'is-running')}
      aria-label="发布助手"
    >
      <header>
        <span className="vyr-assistant-mark">
          <Icon name="bot" size={20} />
        </span>
        <div className="min-w-0 grow basis-60">
          <div className="flex flex-wrap items-center gap-x-2">
            <h2>发布助手</h2>
            {badge}
            <span className="vyr-assistant-choices">
              {describeChoices(choices).map((choice) => (
                <span key={choice}>{choice}</span>
              ))}
            </span>
          </div>
          <p className="dense soft">{subtitle}</p>
        </div>
        <div className="vyr-actions">
          {hasSettings && (
            <Button
              kind="quiet"
              icon={collapsed ? 'chevron-down' : 'chevron-up'}
              aria-expanded={!collapsed}
              onClick={() => setCollapsed(!collapsed)}
            >
              {collapsed ? '展开设置' : '收起设置'}
            </Button>
          )}
          {state?.activeTask?.canFocus && (
            <Button icon="external-link" disabled={busy} onClick={() => void action('queueFocus')}>
              打开平台窗口
            </Button>
          )}
          <Button
            kind={running ? 'secondary' : 'primary'}
            icon={running ? 'pause' : 'zap'}
            busy={busy}
            disabled={state?.stopping || (!state && !error) || (!running && choices.saving.busy)}
            onClick={() =>
              void (running ? action('queueStop') : action('queueStart', choices.startOptions()))
            }
          >
            {startLabel(busy, running)}
          </Button>
        </div>
      </header>
      {hasSettings && !collapsed && <AssistantSettings choices={choices} />}
      <AssistantActivity publishing={publishing} />
    </section>
  )
}

/** At the very top of a page the browser doesn't hold what the mouse is on, as the styles ask it to. */
function stayOffTop() {
  const leaveTop = () => {
    if (scrollY === 0) scrollTo(0, 1)
  }
  document.addEventListener('pointermove', leaveTop)
  return () => document.removeEventListener('pointermove', leaveTop)
}

function startLabel(busy: boolean, running: boolean): string {
  if (busy) return '正在处理…'
  return running ? '暂停自动处理' : '启动发布助手'
}

function describeQueue(state: PublishingQueueSnapshot | null, error: string) {
  if (state?.stopping) {
    return { badge: <Chip tone="running">正在暂停</Chip>, subtitle: '正在结束当前自动操作…' }
  }
  if (state?.enabled) {
    return {
      badge: <Chip tone="running">运行中</Chip>,
      subtitle: state.activeTask
        ? '正在处理文章，请保持客户端在线'
        : '等待下一条到期任务 · 后台自动值守中',
    }
  }
  return {
    badge: <Chip icon="pause">已暂停</Chip>,
    subtitle:
      state || error
        ? '准备好后，启动发布助手；自动处理日常步骤，需要时交给你继续'
        : '正在读取本机队列…',
  }
}

function describeChoices({ mode, imagePolicy, dailySchedule }: AssistantChoices): string[] {
  return [
    mode === 'automatic' ? '自动发布' : '填写后由我发布',
    imagePolicy === 'text-only' ? '仅发文字' : '保留图文',
    ...(dailySchedule ? [`早中晚限量 · ${dailySchedule.startDate} 起`] : []),
  ]
}

const COLLAPSED_KEY = 'vyr_publish_assistant_collapsed'
/** In a lower window the open settings would leave no row of the list in sight. */
const ROOMY_HEIGHT_PX = 700

/** Whether the settings are folded away. The choice lasts as long as the tab. */
function useCollapsed() {
  const [collapsed, setCollapsed] = useState(
    () => innerHeight < ROOMY_HEIGHT_PX || readTabRecord(COLLAPSED_KEY, Number) === 1,
  )
  const choose = (next: boolean) => {
    setCollapsed(next)
    writeTabRecord(COLLAPSED_KEY, next ? 1 : undefined)
  }
  return [collapsed, choose] as const
}
