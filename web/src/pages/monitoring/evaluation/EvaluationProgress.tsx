import { useState } from 'react'
import { Link } from 'react-router'
import { ConsoleApi } from '../../../api/index.ts'
import type { BrandEvaluation } from '../../../contracts/monitoring/evaluation.ts'
import { asObject, numberOr } from '../../../contracts/readers.ts'
import { localTime } from '../../../domain/time/local-time.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { Progress } from '../../../ui/status/Progress.tsx'

export const EVALUATION_RHYTHM = { everyMs: 5_000, visibleOnly: true }

interface EvaluationProgressProps {
  evaluation: BrandEvaluation
  locked: boolean
  onCancel: () => void
}

/** How far an evaluation has got, and what the user must do so that a desktop takes it on. */
export function EvaluationProgress({ evaluation, locked, onCancel }: EvaluationProgressProps) {
  const { taskId, stalled, stalledSince } = evaluation
  const isQueued = evaluation.status === 'queued'
  const task = useResource(`monitor ${taskId}`, () => ConsoleApi.getMonitor(taskId), {
    enabled: taskId !== '',
    poll: EVALUATION_RHYTHM,
  })
  const progress = task.error ? null : numberOr(asObject(task.data).progress, null)
  const signedIn = useResource('engine logins', () =>
    ConsoleApi.engineLoginStatus().then(countLoggedIn),
  )

  return (
    <>
      {stalled && (
        <Note tone="warning" role="alert">
          这份诊断已排队超过 24 小时，至今未被任何桌面端领取
          {stalledSince && `（${localTime(stalledSince)} 起超过 24 小时）`}。
        </Note>
      )}
      <NextStepHint />
      <Card
        title={isQueued ? '等待桌面端执行' : '桌面端正在执行诊断'}
        padded
        actions={
          isQueued && (
            <Button small disabled={locked} onClick={onCancel}>
              取消诊断
            </Button>
          )
        }
      >
        <div className="grid gap-3">
          {progress !== null && <Progress label="诊断进度" value={progress} />}
          <p className="dense soft">
            诊断由你电脑上的 VYR 桌面端逐题向 AI 引擎提问并回传，网页端会自动刷新进度。
            {isQueued
              ? '任务已排队。已登录的桌面端空闲且至少一个所需引擎可用时会自动开始；免费诊断的额度在首次领取任一题时记为已使用，建单本身不扣完，跳过或失败不另退次。'
              : '执行中的任务请保持桌面端运行。'}
          </p>
          {signedIn.data === 0 && (
            <Note tone="warning">
              <b>尚未检测到已登录的 AI 引擎</b>
              <p>
                {
                  '没有引擎登录时任务会一直排队，不会被删除。请打开（或先下载安装）VYR 桌面端，在桌面端登录至少一个本次诊断要用的 AI 引擎。电脑空闲后会自动开始；也可到监控页手动执行。'
                }
              </p>
              <Link to="/brand-profile">前往品牌与联系方式下载桌面端 →</Link>
            </Note>
          )}
        </div>
      </Card>
    </>
  )
}

function NextStepHint() {
  const [dismissed, setDismissed] = useState(false)
  if (dismissed) return null
  return (
    <Note>
      <b>下一步：已登录的桌面端空闲时会自动开始这份诊断。</b>
      <p>
        {
          '打开 VYR 桌面端并登录至少一个本次诊断要用的 AI 引擎。电脑空闲时会自动领取并按顺序执行仍待做的题目；若同时有到期定时监控在等待，会先做到期定时监控，完成后再开始诊断。也可在监控页手动点「按所选引擎执行队列」。进度会回传到本页。'
        }
      </p>
      <div className="vyr-actions justify-between">
        <Link to="/guide#checklist">查看上手清单 →</Link>
        <Button small kind="quiet" onClick={() => setDismissed(true)}>
          关闭提示
        </Button>
      </div>
    </Note>
  )
}

function countLoggedIn(reply: unknown): number {
  return Object.values(asObject(reply)).filter((engine) => asObject(engine).loggedIn === true)
    .length
}
