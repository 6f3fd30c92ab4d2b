import type { DeviceRuntime } from '../../../contracts/accounts/client-monitoring.ts'
import { engineLabel } from '../../../domain/monitor-engines.ts'
import { labelOf, type Labels } from '../../../domain/text/labels.ts'
import { dotted } from '../../../domain/text/phrases.ts'
import { DEVICE_COMMAND_LABELS, OPERATION_STATUS_LABELS } from './command-texts.ts'
import { Fold } from './Fold.tsx'
import { timeText } from './phrases.ts'

const ENGINE_LOGIN_STATUS_LABELS: Labels = {
  ready: '已登录·真实请求核验',
  saved: '会话已保存·待检测',
  missing: '未登录',
  waiting: '等待登录或验证',
  error: '检测失败（保留原会话）',
  opening: '正在检测',
  unknown: '尚未检测',
}

/** Only hints: a model's verdict never clears a saved session. */
const ENGINE_CHECK_AI_VERDICT_LABELS: Labels = {
  'logged-in': 'AI复核:已确认',
  'logged-in-unverified': 'AI复核:待窗口核实',
  'dismissed-modal': 'AI复核:已关弹窗',
  'login-required': 'AI提示:可能需登录(未清会话)',
  'verification-required': 'AI提示:可能需验证(未清会话)',
  'qualification-required': 'AI提示:资质待核实(未清会话)',
  'account-banned': 'AI提示:账号异常(未清会话)',
  uncertain: 'AI复核:未决',
}

const RESULT_SYNC_STATUS_LABELS: Labels = {
  pending: '等待补传',
  ok: '已同步',
  retrying: '网络恢复后自动补传',
  rejected: '部分历史指令归属无法核对',
}

export function MonitorControlReport({
  report,
}: {
  report: NonNullable<DeviceRuntime['monitorControl']>
}) {
  const { paused, activeJobId, activeEngine, progress, engines, resultSync, commands, plans } =
    report
  const pauseState = activeJobId ? '当前提问结束后暂停' : '已暂停'
  return (
    <Fold open summary={dotted('监控运行状态', paused ? pauseState : '可执行')}>
      {activeJobId && (
        <p>{dotted(`当前任务 ${activeJobId}`, activeEngine || '准备或回传中', `${progress}%`)}</p>
      )}
      {engines.map(({ engine, status, code, aiAssisted, aiVerdict, checkedAt }) => (
        <p key={engine}>
          {dotted(
            `${engineLabel(engine)}（${engine}）`,
            labelOf(ENGINE_LOGIN_STATUS_LABELS, status),
            code,
            aiAssisted && labelOf(ENGINE_CHECK_AI_VERDICT_LABELS, aiVerdict, 'AI复核'),
            timeText(checkedAt),
          )}
        </p>
      ))}
      {resultSync && (
        <p>
          {dotted(
            `指令结果待同步 ${resultSync.pending} 条`,
            labelOf(RESULT_SYNC_STATUS_LABELS, resultSync.status),
            `最近同步 ${timeText(resultSync.lastSyncedAt)}`,
          )}
        </p>
      )}
      {commands.map(({ id, kind, status, code, scenes, updatedAt }) => (
        <p key={id}>
          {dotted(
            labelOf(DEVICE_COMMAND_LABELS, kind),
            labelOf(OPERATION_STATUS_LABELS, status),
            code,
            scenes !== undefined && `已保存 ${scenes} 个现场`,
            timeText(updatedAt),
          )}
        </p>
      ))}
      {plans.map(({ id, time, timeZone, questionCount, enabled, nextDueAt }) => (
        <p key={id}>
          {dotted(
            `每日 ${time}`,
            timeZone,
            `${questionCount} 个提问词`,
            enabled ? '已启用' : '已暂停',
          )}
          <small className="cap muted block">
            {dotted(`计划 ${id}`, `下次 ${timeText(nextDueAt)}`)}
          </small>
        </p>
      ))}
      <p className="cap muted">
        暂停会保留当前回答；普通中断会自动恢复，已发送的提问只重新读取。现场通过诊断队列上传。以上均来自这台电脑最近一次心跳。
      </p>
    </Fold>
  )
}
