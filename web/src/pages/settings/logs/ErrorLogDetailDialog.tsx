import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import { textOr } from '../../../contracts/readers.ts'
import {
  ERROR_LOG_STATUSES,
  readErrorLogBundle,
  readErrorLogRecord,
  type ErrorLogRecord,
  type ErrorLogRow,
} from '../../../contracts/settings/error-logs.ts'
import { dotted } from '../../../domain/text/phrases.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Field, Select, TextArea } from '../../../ui/controls/Field.tsx'
import { Options } from '../../../ui/controls/Options.tsx'
import { ModalDialog } from '../../../ui/dialogs/ModalDialog.tsx'
import { downloadFile } from '../../../ui/files/download-file.ts'
import { TOUCHES_NOTHING, useAction, type Touched } from '../../../ui/hooks/use-action.ts'
import { useRecordSave } from '../../../ui/hooks/use-record-save.ts'
import { useResource, type Resource } from '../../../ui/hooks/use-resource.ts'
import { Fact, Facts } from '../../../ui/layout/Facts.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { describeClientInfo, formatLogTime, namesPageBundle } from './error-log-texts.ts'
import { LogText } from './LogText.tsx'

interface DetailProps {
  row: ErrorLogRow
  /** The viewer settles logs; everybody else reads the answer. */
  handles: boolean
  logs: Touched
  onClose: () => void
}

export function ErrorLogDetailDialog({ row, handles, logs, onClose }: DetailProps) {
  const detail = useResource(row.id, () => readDetail(row.id), { failure: '加载日志详情失败' })
  const saving = useAction([detail, logs])
  const { data: record, error } = detail
  const address = textOr(row.clientInfo.clientIp, '')

  return (
    <ModalDialog
      title={row.description}
      aria-label="错误日志详情"
      aria-labelledby={undefined}
      headingClassName="wrap-anywhere [&_h2]:line-clamp-3"
      width={780}
      closeLabel="关闭详情"
      closeOnBackdrop
      busy={saving.busy}
      onClose={onClose}
    >
      <div className="grid gap-4">
        <p className="muted dense num">
          {row.username}
          {address && ` · IP ${address}`} · {formatLogTime(row.createdAt)}
        </p>
        {!record && error && (
          <LoadFailure text={error} retryLabel="重新加载详情" onRetry={detail.reload} />
        )}
        {!record && !error && <ListSkeleton />}
        {record && <LogDetail record={record} />}
        {record?.resolutionNote && !handles && (
          <section>
            <h3>处理反馈</h3>
            <p className="wrap-anywhere whitespace-pre-line">{record.resolutionNote}</p>
          </section>
        )}
        {record && handles && (
          <Handling record={record} detail={detail} logs={logs} saving={saving} onClose={onClose} />
        )}
      </div>
    </ModalDialog>
  )
}

const readDetail = (logId: string) => ConsoleApi.errorLog(logId).then(readErrorLogRecord)

interface HandlingProps {
  record: ErrorLogRecord
  detail: Resource<ErrorLogRecord>
  logs: Touched
  saving: ReturnType<typeof useAction>
  onClose: () => void
}

function Handling({ record, detail, logs, saving, onClose }: HandlingProps) {
  const [edits, setEdits] = useState<{ status?: string; resolutionNote?: string }>({})
  const { status, resolutionNote } = { ...record, ...edits }
  const stored = useRecordSave({
    record,
    async read() {
      const now = await readDetail(record.id)
      detail.replace(now)
      return now
    },
    version: ({ version }) => version,
  })

  const edit = (change: typeof edits) => {
    setEdits({ ...edits, ...change })
    saving.dismiss()
  }
  const save = () =>
    saving.run('保存处理状态失败', async (step) => {
      await stored.save(step, {
        async send({ id, version }) {
          const reply = await ConsoleApi.updateErrorLog(id, { status, resolutionNote, version })
          const saved = readErrorLogRecord(reply)
          detail.replace(saved)
          stored.restart(saved)
        },
        holds: (now) => now.status === status && now.resolutionNote === resolutionNote,
      })
      logs.reload()
      return '处理状态已保存'
    })

  return (
    <>
      <fieldset className="grid grid-cols-[9rem_minmax(0,1fr)] gap-3" disabled={saving.busy}>
        <Field label="处理状态">
          <Select value={status} onChange={({ target }) => edit({ status: target.value })}>
            <Options of={ERROR_LOG_STATUSES} />
          </Select>
        </Field>
        <Field label="处理备注">
          <TextArea
            rows={3}
            maxLength={4000}
            placeholder="记录原因、解决办法或需要用户配合的操作"
            value={resolutionNote}
            onChange={({ target }) => edit({ resolutionNote: target.value })}
          />
        </Field>
      </fieldset>
      {stored.newer && (
        <Note tone="warning" className="wrap-anywhere whitespace-pre-line">
          {dotted(
            '别处保存的最新处理结果',
            ERROR_LOG_STATUSES[stored.newer.status],
            stored.newer.resolutionNote,
          )}
        </Note>
      )}
      <div className="vyr-actions justify-end">
        <InlineMessage {...saving.message} />
        <Button disabled={saving.busy} onClick={onClose}>
          关闭
        </Button>
        <Button
          kind="primary"
          busy={saving.busy}
          disabled={saving.locked}
          onClick={() => void save()}
        >
          {saving.busy ? '保存中...' : '保存处理结果'}
        </Button>
      </div>
    </>
  )
}

function LogDetail({
  record: { id, loginDeviceId, clientInfo, logContent },
}: {
  record: ErrorLogRecord
}) {
  return (
    <>
      <section className="grid gap-2">
        <h3>客户端环境</h3>
        <p className="soft dense">设备登记：{loginDeviceId || '未记录（网页或历史上报）'}</p>
        <Facts across>
          {describeClientInfo(clientInfo).map(({ name, label, text }) => (
            <Fact key={name} label={label}>
              {text}
            </Fact>
          ))}
        </Facts>
      </section>
      <section className="grid gap-2">
        <h3>错误日志</h3>
        <LogText>{logContent || '暂无日志内容'}</LogText>
        {namesPageBundle(logContent) && <BundleDownload logId={id} />}
      </section>
    </>
  )
}

function BundleDownload({ logId }: { logId: string }) {
  const downloading = useAction(TOUCHES_NOTHING)
  const missing = '诊断包尚未上传或已过期，请稍后重试'

  const downloadDiagnosticBundle = () =>
    downloading.look(missing, async (step) => {
      const { data, complete } = readErrorLogBundle(
        await step(() => ConsoleApi.errorLogBundle(logId)),
      )
      if (!data) throw new Error(missing)
      const bytes = Uint8Array.from(atob(data), (character) => character.charCodeAt(0))
      downloadFile(
        `VYR-diagnostic-${logId}.json.gz`,
        new Blob([bytes], { type: 'application/gzip' }),
      )
      return complete
        ? '已下载脱敏页面和脚本诊断包。'
        : '已下载诊断包；部分资源未能采集，缺失原因已列在包内。'
    })

  return (
    <>
      <div className="vyr-actions">
        <Button
          small
          icon="download"
          busy={downloading.busy}
          onClick={() => void downloadDiagnosticBundle()}
        >
          {downloading.busy ? '正在下载…' : '下载 HTML / JS 诊断包'}
        </Button>
        <span className="muted cap">
          诊断包已脱敏，保留 7 天；包含任务和脚本版本、页面结构与资源采集结果。
        </span>
      </div>
      <InlineMessage {...downloading.message} />
    </>
  )
}
