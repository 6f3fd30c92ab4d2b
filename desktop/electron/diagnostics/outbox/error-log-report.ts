/*
 * Turns a queued event into the report that is posted: a category, a short summary, a longer
 * description and the event itself as indented JSON. The summary is worked out once and used
 * twice, alone and within the description, where the task or job is added. Nothing here reads a
 * clock or makes an id, so an item that is sent again gives the same text.
 */
import { isWhole } from '#bridge/shapes.ts'
import type { ClientInfo } from '../../link/connection-info.ts'
import type { DiagnosticEvent } from '../events/diagnostic-event.ts'

export interface ReportedEvent {
  clientEventId: string
  /**
   * When the event was recorded, not when it is sent; the outbox also judges an item's age by it.
   */
  collectedAt: string
  clientInfo: ClientInfo
  event: DiagnosticEvent
}

/**
 * An event as the service's staff will read it. The service knows a report that is sent again by its
 * text, so equal events must always give equal reports.
 */
export function errorLogReport({ clientEventId, collectedAt, clientInfo, event }: ReportedEvent) {
  const summary = summaryOf(event)
  // The order of these members and the indentation below are part of the text, so changing either
  // alters reports that are already queued.
  const log = { schemaVersion: 1, reportMode: 'automatic', collectedAt, event }
  return {
    clientEventId,
    category: categoryOf(event),
    description: `客户端后台自动上报：${summary}${correlationOf(event)}`,
    errorSummary: summary,
    logContent: JSON.stringify(log, undefined, 2),
    clientInfo: { ...clientInfo, collectedAt },
    source: 'desktop',
  }
}

/**
 * The channel counts as well as the kind, so an `aiAssist` operation on the publishing channel is
 * filed under publishing.
 */
function categoryOf({ kind, channel }: DiagnosticEvent): string {
  if (kind === 'publishing' || channel === 'publishing') return 'publishing'
  return kind === 'transport' ? 'network' : 'other'
}

const ASSISTANCE: Readonly<Record<string, string>> = {
  AI_FALLBACK_SUCCEEDED: 'AI兜底成功',
  AI_FALLBACK_HARD_WALL: 'AI硬墙识别',
}
const SCENE_COLLECTION: Readonly<Record<string, string>> = {
  PUBLISH_SCENES_REQUESTED: '已接受请求',
  PUBLISH_SCENES_COLLECTED: '收集完成，附件按队列上传',
}

/**
 * The first match wins, so special cases stand before general ones: a `PUBLISH_SCENE_SNAPSHOT` of
 * kind `publishing` would otherwise get the plain stage and code form.
 */
function summaryOf(event: DiagnosticEvent): string {
  const { kind, channel = 'desktop', action, code, platformKey, engine, reason } = event
  const stage = event.platformStage ?? event.stage
  const failedCapture = event.pageBundleCapture === 'failed'
  if (action === 'aiAssist') {
    const { aiStage = 'unknown', aiSelector, aiHardWall } = event
    // A selector can be long, so 80 characters of it are kept; the hard wall is named only when
    // there is no selector text.
    const found = typeof aiSelector === 'string' ? aiSelector.slice(0, 80) : aiHardWall
    const place = platformKey ?? engine ?? channel
    return joined([ASSISTANCE[code] ?? 'AI兜底未决', place, aiStage, found], ' · ')
  }
  if (code === 'MONITOR_SCENE_SNAPSHOT') {
    return `${text(engine ?? channel)} AI 监控现场：${code}${failedCapture ? ' · 采集失败' : ''}`
  }
  if (code === 'PUBLISH_SCENE_SNAPSHOT') {
    const capture = `${platformKey ?? channel} 发布现场采集${failedCapture ? '失败' : ''}`
    return joined([capture, stage], ' · ')
  }
  if (action === 'collectScenes') {
    const { sceneCount = 0, failedSceneCount = 0, skippedSceneCount = 0 } = event
    const counts = `现场 ${text(sceneCount)}，失败 ${text(failedSceneCount)}`
    const outcome = SCENE_COLLECTION[code] ?? '采集中断'
    return `发布现场采集：${outcome}；${counts}，超出本次上限 ${text(skippedSceneCount)}`
  }
  if (kind === 'publishing')
    return joined([`${platformKey} ${text(stage)}: ${code}`, reason], ' / ')
  if (channel === 'monitor' && engine !== undefined) {
    return `${text(engine)} ${text(event.monitorStage ?? action)}: ${code}`
  }
  // A blocked origin takes precedence over the network code; with neither, `joined` leaves out the
  // separator too.
  if (channel === 'platform-auth' && platformKey !== undefined) {
    const cause = event.blockedOrigin ?? event.networkCode
    return joined([`platform-auth ${platformKey}: ${code}`, cause], ' / ')
  }
  return `${channel}: ${code}`
}

/** Which piece of the user's work the event belongs to. */
function correlationOf({ taskId, attempt, jobId, runId }: DiagnosticEvent): string {
  // A task takes precedence over a job, and a run is named only along with its job.
  if (taskId !== undefined) {
    return `；任务 ${taskId}${isWhole(attempt, 0) ? `；第 ${attempt} 次执行` : ''}`
  }
  if (jobId === undefined) return ''
  return `；提问任务 ${text(jobId)}${runId === undefined ? '' : `；执行 ${text(runId)}`}`
}

/** The members that there are. */
function joined(members: unknown[], separator: string): string {
  // Only `undefined` is dropped; an empty string or null would still get its separator.
  return members.filter((member) => member !== undefined).join(separator)
}

function text(member: unknown): string {
  return String(member)
}
