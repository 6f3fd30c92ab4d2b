import { ConsoleApi } from '../../../api/index.ts'
import { ApiError } from '../../../api/request.ts'
import type { AccessCheck } from '../../../contracts/publishing/access-check.ts'
import type { PublishTaskRecord } from '../../../contracts/publishing/publishing-task.ts'
import { ensure } from '../../../contracts/readers.ts'
import { formatBeijingTime } from '../../../domain/time/beijing-time.ts'
import { newRequestId } from '../../../domain/request-id.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { useAction } from '../../../ui/hooks/use-action.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { Chip } from '../../../ui/status/Chip.tsx'

const POLL_MS = 5000
const INSPECTABLE = ['zhihu', 'toutiao', 'xiaohongshu']

/** How the post's address answered the service's anonymous request. That never proves the post. */
export function PublicationAccessPanel({ task }: { task: PublishTaskRecord }) {
  const ofThisTask = (check: AccessCheck | null) => {
    ensure(check === null || check.taskId === task.id, '链接检查与当前作品不一致')
    return check
  }
  const latest = useResource(
    `access ${task.id}`,
    () => ConsoleApi.latestPublicationAccess(task.id).then(ofThisTask, explainUnsupported),
    {
      failure: '暂时无法读取检查记录。',
      poll: { everyMs: POLL_MS, while: (check) => check?.state === 'pending' },
    },
  )
  const inspection = useAction([latest])

  const inspect = () =>
    inspection.run('链接检查未完成，请稍后再试。', async (step) => {
      const check = await step(() => ConsoleApi.inspectPublicationAccess(task.id, newRequestId()))
      ensure(check !== null, '链接检查响应无效')
      latest.replace(ofThisTask(check))
    })
  const readAgain = () => {
    inspection.dismiss()
    latest.reload()
  }

  const check = latest.data ?? null
  const [label, message] = accessCheckPresentation(check)
  const isChecking = inspection.busy || check?.state === 'pending'
  const error = inspection.error || latest.error
  return (
    <div className="grid gap-1" data-publication-access={task.id}>
      <div className="vyr-actions">
        <Chip tone={isChecking ? 'running' : 'warning'}>{inspection.busy ? '检查中' : label}</Chip>
        <span className="min-w-0 flex-1 basis-60">{message}</span>
        {INSPECTABLE.includes(task.platformKey) && (
          <Button
            small
            data-access-inspect={task.id}
            disabled={isChecking || latest.loading || latest.error !== ''}
            onClick={() => void inspect()}
          >
            检查链接响应
          </Button>
        )}
      </div>
      {check && (
        <p className="muted">
          {`检查环境：服务器匿名请求 · ${formatBeijingTime(check.finishedAt || check.startedAt, 'seconds')}`}
          {check.httpStatus !== null && ` · HTTP ${check.httpStatus}`}
        </p>
      )}
      {error && (
        <div className="vyr-actions">
          <p className="text-warning" role="status">
            {error}
          </p>
          <Button small kind="quiet" onClick={readAgain}>
            重新读取检查记录
          </Button>
        </div>
      )}
      <p className="muted">
        匿名响应检查不等于全文、图片、搜索收录或 AI 引用核验，检查不会重新投稿。
      </p>
    </div>
  )
}

function explainUnsupported(error: unknown): never {
  if (!(error instanceof ApiError) || ![404, 501].includes(error.status)) throw error
  throw new Error('当前服务尚未支持链接检查，请查看平台后台。', { cause: error })
}

function accessCheckPresentation(check: AccessCheck | null): [label: string, message: string] {
  if (!check) return ['公开内容待核验', '尚无链接响应检查记录。']
  if (check.state === 'pending') return ['检查中', '正在检查匿名链接响应。']
  switch (check.state === 'interrupted' ? 'check-incomplete' : check.signal) {
    case 'check-incomplete':
      return ['检查未完成', '此次检查未完成，请稍后重试或在平台后台查看原作品。']
    case 'browser-verification':
      return [
        '平台浏览器校验',
        '本次收到平台浏览器校验页面，尚未读到文章。请用正常浏览器按平台提示访问，并在平台后台核对原作品。',
      ]
    case 'platform-access-unavailable': {
      const code = check.platformErrorCode && `（${check.platformErrorCode}）`
      return [
        '平台访问错误',
        `本次收到平台访问错误${code}。请在原账号后台打开原作品，使用平台提供的查看或分享入口；公开网页可能另要求登录。`,
      ]
    }
    case 'unsupported':
      return ['需人工查看', '此地址暂不支持匿名链接检查，请在平台后台查看原作品。']
    case 'unconfirmed-http-response':
      return [
        '公开内容待核验',
        '本次收到网页响应，仍未核实文章全文和完整图片。请通过正常浏览器或平台后台查看原作品。',
      ]
  }
}
