import { useState } from 'react'
import { ConsoleApi } from '../../../api/index.ts'
import { readLoginGroup, type LoginGroup } from '../../../contracts/accounts/login-group.ts'
import type { UserRecord } from '../../../contracts/accounts/user-record.ts'
import { NOT_SAID, useAction } from '../../../ui/hooks/use-action.ts'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { ClientMonitoringPanel } from '../fleet/ClientMonitoringPanel.tsx'
import { Panel } from '../shared/Panel.tsx'
import { StickyMessage } from '../shared/StickyMessage.tsx'
import { useFormValues } from '../shared/use-form-values.ts'
import { clientAccountLabel } from './link-choice.ts'
import { LinkForm } from './LinkForm.tsx'
import { LoginDevices, type DeviceAssignment } from './LoginDevices.tsx'

interface LoginGroupEditorProps {
  webUser: UserRecord
  /** The whole directory. */
  accounts: readonly UserRecord[]
  onClose: () => void
  onSaved: () => void
}

export function LoginGroupEditor({ webUser, accounts, onClose, onSaved }: LoginGroupEditorProps) {
  const source = useResource(
    `login group of ${webUser.id}`,
    (signal) => ConsoleApi.loginGroup(webUser.id, signal).then(readLoginGroup),
    { failure: '关联信息加载失败' },
  )
  const group = source.data
  const form = useFormValues(() => formOf(group))
  const { run, busy, message } = useAction(NOT_SAID)

  // Every reply of the service replaces what was chosen, also the reply about a device.
  const [applied, setApplied] = useState(group)
  if (group !== applied) {
    setApplied(group)
    form.change(formOf(group))
  }

  const saveLinks = ({ revision }: LoginGroup) =>
    run('保存失败，请刷新关联配置后重试', async (step) => {
      const { selectedIds, defaultId, limit } = form.values
      const change = {
        revision,
        clientAccountIds: selectedIds,
        defaultClientAccountId: defaultId,
        platformAccountLimit: Number(limit),
      }
      const reply = await step(() => ConsoleApi.saveLoginGroup(webUser.id, change))
      const saved = readLoginGroup(reply)
      source.replace(saved)
      onSaved()
      return `已保存。两端使用「${saved.username}」及网页用户的共同密码；已有平台绑定与发布记录保留。`
    })

  const assignDevice = ({ revision }: LoginGroup, deviceId: string, assignment: DeviceAssignment) =>
    run('设备分配失败，请刷新后重试', async (step) => {
      const change = { revision, ...assignment }
      const reply = await step(() => ConsoleApi.assignLoginDevice(webUser.id, deviceId, change))
      source.replace(readLoginGroup(reply))
      return assignment.status === 'revoked'
        ? '设备已撤销，原登录已失效。'
        : '设备分配已保存；该设备重新登录后自动使用所分配的客户端账号。'
    })

  // Those that are linked come first: among an agent's many clients they would be pages away.
  const isLinked = ({ id }: UserRecord) => group?.clientAccounts.some((client) => client.id === id)
  const candidates = accounts
    .filter(({ role, agentId = '' }) => role === 'client' && agentId === (webUser.agentId ?? ''))
    .toSorted((a, b) => Number(isLinked(b)) - Number(isLinked(a)))
  return (
    <section aria-label="统一登录配置" className="grid grid-cols-1 gap-4">
      <div className="grid grid-cols-1 gap-4">
        <StickyMessage text={message.text} tone={message.ok ? 'success' : 'danger'} />
        <Panel
          title={`统一登录 · ${webUser.username}`}
          description="网页用户与多个客户端使用同一套账密。首次登录使用默认客户端；已有设备按后台分配自动恢复。"
          closeLabel="关闭"
          locked={busy}
          onClose={onClose}
        >
          <InlineMessage text={source.error} ok={false} />
          {source.loading && <p className="muted dense">正在读取关联配置…</p>}
          {group && (
            <LinkForm
              webUser={webUser}
              candidates={candidates}
              form={form}
              saving={busy}
              onSave={() => void saveLinks(group)}
            />
          )}
        </Panel>
        {group && (
          <LoginDevices
            devices={group.devices}
            clients={group.clientAccounts.map((client) => ({
              id: client.id,
              label: clientAccountLabel(client, webUser, form.values),
            }))}
            saving={busy}
            onAssign={(deviceId, assignment) => assignDevice(group, deviceId, assignment)}
          />
        )}
      </div>
      <ClientMonitoringPanel webUserId={webUser.id} />
    </section>
  )
}

function formOf(group?: LoginGroup) {
  return {
    selectedIds: group?.clientAccounts.map(({ id }) => id) ?? [],
    defaultId: group?.defaultClientAccountId ?? '',
    limit: String(group?.platformAccountLimit ?? 1),
  }
}
