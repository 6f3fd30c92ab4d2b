import { useState } from 'react'
import { Button } from '../../../ui/controls/Button.tsx'
import { CheckBox } from '../../../ui/controls/CheckBox.tsx'
import { Field, Input } from '../../../ui/controls/Field.tsx'
import { Switch } from '../../../ui/controls/Switch.tsx'
import { textFields } from '../../../ui/controls/text-fields.ts'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import type { SaveBody, SupplierForm } from './supplier-save.ts'
import type { SupplierFormState } from './use-supplier-form.ts'

interface SupplierFieldsProps {
  state: SupplierFormState
  form: SupplierForm
}

export function SupplierFields({ state, form }: SupplierFieldsProps) {
  const { stored, stage, saving, edit } = state
  const isEditing = stage.name === 'editing'
  const field = textFields(form, edit)

  return (
    <div className="grid gap-4">
      <div className="grid justify-items-start gap-1">
        <h3>功能开关</h3>
        <Switch
          aria-label="启用媒体人工履约"
          checked={form.enabled}
          disabled={'body' in stage}
          onChange={(enabled) => edit({ ...form, enabled })}
        >
          当前状态：{form.enabled ? '已开启' : '已关闭'}
        </Switch>
        <p className="muted cap">
          开启后允许新投稿，已保存凭据时新闻媒体自动投递；关闭后拒绝新报价，已有订单继续跟进。
        </p>
      </div>
      <fieldset className="vyr-form-grid min-w-0" disabled={!isEditing}>
        <Field label="secret_id">
          <Input
            maxLength={200}
            autoComplete="off"
            placeholder="填写供应商提供的 secret_id"
            {...field('secretId')}
          />
        </Field>
        <div className="grid gap-2">
          <Field label="secret_key" hint="密钥只保存在服务端。留空则保留已保存的值。">
            <Input
              type="password"
              maxLength={4096}
              autoComplete="new-password"
              placeholder={
                stored?.hasSecretKey ? '已保存；留空保留原密钥' : '填写供应商提供的 secret_key'
              }
              disabled={form.clearKey}
              {...field('newKey')}
            />
          </Field>
          {stored?.hasSecretKey && (
            <CheckBox
              className="dense"
              checked={form.clearKey}
              onChange={({ target }) => edit({ ...form, clearKey: target.checked, newKey: '' })}
            >
              清除已保存的供应商密钥
            </CheckBox>
          )}
        </div>
        <Field label="API 域名" className="col-span-full">
          <Input
            type="url"
            maxLength={2048}
            placeholder="https://api.supplier.example"
            {...field('apiBaseUrl')}
          />
        </Field>
      </fieldset>
      {isEditing && <InlineMessage text={stage.refusal ?? ''} ok={false} />}
      <InlineMessage {...saving.message} />
      {'body' in stage ? (
        <SaveCheck state={state} body={stage.body} onBack={() => edit(form)} />
      ) : (
        <div className="vyr-actions">
          <p className="muted cap min-w-56 flex-1">
            已保存供应商凭据时，新闻稿会自动投递并重试。保存这一步本身不会发稿。
          </p>
          <Button icon="pencil" disabled={isEditing} onClick={() => edit(form)}>
            更改
          </Button>
          <Button kind="primary" disabled={!isEditing} onClick={state.prepare}>
            保存配置
          </Button>
        </div>
      )}
    </div>
  )
}

interface SaveCheckProps {
  state: SupplierFormState
  body: SaveBody
  onBack: () => void
}

function SaveCheck({ state, body, onBack }: SaveCheckProps) {
  const [checked, setChecked] = useState(false)
  const { busy } = state.saving
  const isUncertain = state.stage.name === 'uncertain'
  const saveLabel = isUncertain ? '重试原保存' : '确认保存配置'
  return (
    <Note tone={isUncertain ? 'warning' : 'neutral'}>
      <div className="grid gap-2">
        <b>{isUncertain ? '保存结果待核对' : '核对配置变更'}</b>
        <p>{`媒体人工履约将${body.enabled ? '开启' : '关闭'}。${keyChange(body)}`}</p>
        <p>保存不会立即发稿；之后由服务定时投递，重试可恢复的失败，并查询未确认的结果。</p>
        {isUncertain && <p>请重试同一份保存，或刷新读取当前配置后核对。未确认前不修改本次参数。</p>}
        <CheckBox
          checked={checked}
          disabled={busy}
          onChange={({ target }) => setChecked(target.checked)}
        >
          已核对功能开关和密钥变更
        </CheckBox>
        <div className="vyr-actions justify-end">
          <Button disabled={busy} onClick={isUncertain ? state.refresh : onBack}>
            {isUncertain ? '刷新并核对当前配置' : '返回修改'}
          </Button>
          <Button kind="primary" busy={busy} disabled={!checked} onClick={() => void state.save()}>
            {busy ? '保存中…' : saveLabel}
          </Button>
        </div>
      </div>
    </Note>
  )
}

function keyChange({ clearSecretKey, secretKey }: SaveBody): string {
  if (clearSecretKey) return '将清除已保存密钥。'
  return secretKey ? '将替换供应商密钥。' : '保留已保存密钥。'
}
