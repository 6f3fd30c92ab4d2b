import { useState, type ReactNode } from 'react'
import { Link } from 'react-router'
import type { PublishingFacet } from '#bridge/publishing-channel.ts'
import type { PublishFailure } from '../contracts/failure-advice.ts'
import { getSessionToken } from '../session/session-store.ts'
import { Button, Ring } from '../ui/Button.tsx'
import { Icon } from '../ui/Icon.tsx'
import { InlineMessage } from '../ui/InlineMessage.tsx'
import { Note } from '../ui/Note.tsx'
import { publishFailureAdvice, publishFailureText } from './publish-failure-text.ts'
import { usePublishingQueue } from './publishing-queue.tsx'
import type { PublishingQueueSnapshot, PublishingTaskSnapshot } from './publishing-snapshots.ts'

/** What the queue does, has done and can't do by itself. Nothing while there is nothing to tell. */
export function AssistantActivity({ publishing }: { publishing: PublishingFacet }) {
  const { state, error } = usePublishingQueue()
  const problem = error || state?.error || ''
  const notices = [
    state && state.unavailableTaskCount > 0 && (
      <Note key="accounts" tone="warning">
        {state.unavailableTaskCount} 条任务的原账号已失效，已从到期等待中排除。请在{' '}
        <Link to="/publishing/records">发布记录「需要你操作」</Link> 中恢复账号或处理旧任务。
      </Note>
    ),
    problem && <InlineMessage key="problem" text={problem} ok={false} />,
    state && state.pausedAccountCount > 0 && (
      <Note key="paused" tone="warning">
        {state.pausedAccountCount}{' '}
        个账号连续遇到相同问题，已暂停本轮自动处理。你仍可手动发布；其他账号继续。处理好后，暂停并重新启动助手即可再试。
      </Note>
    ),
    !publishing.automaticSubmission && (
      <Note key="old">当前版本提供自动填写；更新客户端后可选择自动发布。</Note>
    ),
  ]
  const tasks = state && describeTasks(state, publishing)
  if (!tasks && !notices.some(Boolean)) return null
  return (
    <div className="vyr-assistant-activity">
      {tasks}
      {notices}
    </div>
  )
}
