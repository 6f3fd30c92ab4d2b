import { useState } from 'react'
import type { Version } from '../../api/call.ts'
import { ConsoleApi } from '../../api/index.ts'
import { asObject, keyOf, textOr } from '../../contracts/readers.ts'
import { Button } from '../../ui/controls/Button.tsx'
import { Field, TextArea } from '../../ui/controls/Field.tsx'
import { useSessionIdentity } from '../../ui/hooks/session-identity.ts'
import { type ActionMessage, useAction } from '../../ui/hooks/use-action.ts'
import { useRecordSave } from '../../ui/hooks/use-record-save.ts'
import { useResource } from '../../ui/hooks/use-resource.ts'
import { InlineMessage } from '../../ui/status/InlineMessage.tsx'

const SCOPES = {
  account: {
    name: '本账号元提示词',
    explanation: '本账号可以单独设置生成指令时遵循的写作要求。移除覆盖后继承平台默认。',
    reset: '使用平台默认',
    wasReset: '已移除本账号覆盖，恢复继承默认元提示词。',
  },
  platform: {
    name: '平台默认元提示词',
    explanation: '平台默认用于未设置个人覆盖的账号。已有个人配置优先，修改默认不会覆盖它们。',
    reset: '恢复内置默认',
    wasReset: '已恢复内置默认元提示词。',
  },
}

const SOURCE_LABELS = { account: '本账号配置', platform: '平台默认', default: '内置默认' }
const FAILURE = '元提示词操作未完成'

interface EditorProps {
  scope: keyof typeof SCOPES
}

/** Edits what the service's model follows whenever it writes the text of a writing command. */
export function CommandMetaPromptEditor({ scope }: EditorProps) {
  return <MetaPromptForm key={useSessionIdentity() + scope} scope={scope} />
}

function MetaPromptForm({ scope }: EditorProps) {
  const texts = SCOPES[scope]
  const stored = useResource(scope, () => ConsoleApi.promptTemplate(scope).then(readMetaPrompt), {
    failure: FAILURE,
  })
  const record = stored.data
  const [edited, setEdited] = useState<string>()
  const text = edited ?? record?.text ?? ''
  const action = useAction([stored])
  const saving = useRecordSave({
    record,
    read: () => show(ConsoleApi.promptTemplate(scope)),
    version: (one) => one?.version,
  })
  const busy = action.busy || stored.loading

  const show = async (reply: Promise<unknown>) => {
    const latest = readMetaPrompt(await reply)
    stored.replace(latest)
    return latest
  }
  const save = () =>
    void action.run('保存元提示词失败', async (step) => {
      if (edited === undefined) saving.restart(record)
      await saving.save(step, {
        send: (base) => show(ConsoleApi.savePromptTemplate(text, scope, base!.version)),
        holds: (now) => now!.hasOverride && now!.text === text,
      })
      setEdited(undefined)
      return '已保存，将用于之后提交的指令生成。已提交任务保留原配置。'
    })
  const replace = (failure: string, request: () => Promise<unknown>, success = '') =>
    void action.run(failure, async (step) => {
      await step(() => show(request()))
      setEdited(undefined)
      return success
    })
  const reset = () =>
    replace(
      '移除元提示词失败',
      () => ConsoleApi.resetPromptTemplate(scope, record!.version),
      texts.wasReset,
    )

  const loadFailure: ActionMessage = { text: record ? '' : stored.error, ok: false }
  const message = action.message.text ? action.message : loadFailure
  const isRefusal = message.text !== '' && !message.ok && !message.open && !saving.newer
  return (
    <div className="grid gap-3">
      <p className="soft dense">{texts.explanation}</p>
      <InlineMessage
        {...message}
        text={message.text + (isRefusal ? '，可重新读取最新配置后再保存。' : '')}
      />
      {saving.newer && (
        <Field label="别处保存的最新内容（再次保存会将其替换）">
          <TextArea readOnly rows={5} value={saving.newer.text} />
        </Field>
      )}
      <Field label="元提示词内容" hint={record && `当前内容来源：${record.source}`}>
        <TextArea
          aria-label={texts.name}
          rows={8}
          maxLength={40_000}
          disabled={busy || !record}
          value={text}
          onChange={(event) => {
            if (edited === undefined) saving.restart(record)
            setEdited(event.target.value)
          }}
        />
      </Field>
      <div className="vyr-actions">
        <Button
          kind="primary"
          soft={scope === 'account'}
          busy={busy}
          disabled={!record || text.trim() === ''}
          onClick={save}
        >
          {busy ? '处理中…' : '保存元提示词'}
        </Button>
        <Button
          kind="quiet"
          disabled={busy || action.locked || !record?.hasOverride}
          onClick={reset}
        >
          {texts.reset}
        </Button>
        <Button
          kind="quiet"
          disabled={busy}
          onClick={() => replace(FAILURE, () => ConsoleApi.promptTemplate(scope))}
        >
          重新读取
        </Button>
      </div>
    </div>
  )
}

function readMetaPrompt(reply: unknown) {
  const { prompt_template: text, version, source, hasOverride } = asObject(reply)
  return {
    text: textOr(text, ''),
    // Only ever sent back, whatever it is.
    version: version as Version,
    source: keyOf(SOURCE_LABELS)(source) ? SOURCE_LABELS[source] : '—',
    hasOverride: hasOverride === true,
  }
}
