import { isUuid4 } from '#bridge/identifiers.ts'
import { Hono } from 'hono'
import type { ControlChannel } from '../../control-channel.ts'
import { found, isName, readBody, Refusal, type ServiceEnv } from '../../http.ts'
import type { Device } from '../../sessions.ts'
import type { Store } from '../../store.ts'
import { fromBase64 } from '../../support/bytes.ts'
import { clientsOf, devicesOf, groupOwner } from '../accounts/login-groups.ts'
import { describeWrite } from '../settings/write-log.ts'
import type { PackEndpoint } from '../desktop/script-packs.ts'
import type { PublishTask } from '../publishing/publish-tasks.ts'
import { capabilitiesOf, deviceHealth } from './device-health.ts'

const SAMPLED_TASKS = 50

/** The computers of a web user, as the platform watches and commands them. */
export function routes(store: Store, control: ControlChannel) {
  const app = new Hono<ServiceEnv>()

  app.get('/auth/accounts/:id/client-monitoring', (c) => {
    const user = groupOwner(store, c)
    const clientIds = clientsOf(store, user).map(({ id }) => id)
    const tasks = [...store.publishTasks.values()].filter(
      (task) => clientIds.includes(task.userId) && canBeRechecked(task),
    )
    const [latest] = [...store.releases.values()].toSorted((a, b) =>
      b.publishedAt.localeCompare(a.publishedAt),
    )
    return c.json({
      observedAt: store.now().toISOString(),
      latestBuild: latest?.revision,
      coverage: coverageOf(store, tasks),
      desiredPacks: desiredPacks(store, 'publishing-packs'),
      desiredMonitorPacks: desiredPacks(store, 'monitor-packs'),
      recheckTasks: tasks.map(({ id, userId, loginDeviceId, title, platformKey, status }) => {
        return { id, userId, loginDeviceId, title, platformKey, status }
      }),
      devices: devicesOf(store, user).map((device) => deviceHealth(store, control, device)),
    })
  })

  app.post('/auth/accounts/:id/login-group/devices/:deviceId/commands', async (c) => {
    const devices = devicesOf(store, groupOwner(store, c))
    const device = found(devices.find(({ id }) => id === c.req.param('deviceId')))
    const { id, kind, taskId } = await readBody(c)
    if (!isUuid4(id) || !isName(kind)) throw new Refusal(400, '指令格式无效')
    const earlier = store.deviceCommands.get(id)
    if (earlier) return c.json(found(earlier, ({ deviceId }) => deviceId === device.id))

    const capabilities = capabilitiesOf(store, control, device)
    if (!capabilities) throw new Refusal(409, '设备未连接，指令未发送')
    if (!capabilities.includes(kind)) throw new Refusal(409, '客户端需升级后才能使用此指令')
    if (kind === 'start-publishing' && store.accounts.get(device.accountId)?.manualPublishConfirm) {
      throw new Refusal(409, '此客户端账号已开启发布前人工确认，不能远程启动自动发布')
    }
    const parameters =
      kind === 'recheck-publishing-result' ? { taskId: taskOf(store, device, taskId).id } : {}

    const detail = `${device.name}：${kind}`
    describeWrite(c, { category: 'desktop', action: '下发设备指令', detail })
    if (!store.demoComputers.has(device.id))
      return c.json(await control.send(device.id, kind, parameters, id))
    return c.json(control.issue({ id, kind, accountId: device.accountId, deviceId: device.id }))
  })

  return app
}

function canBeRechecked({ status }: PublishTask): boolean {
  return status === 'failed' || status === 'uncertain' || status === 'published'
}

/** Only the computer that ran a task has what a recheck needs. */
function taskOf(store: Store, device: Device, taskId: unknown): PublishTask {
  return found(
    store.publishTasks.get(String(taskId)),
    (task) =>
      canBeRechecked(task) &&
      task.userId === device.accountId &&
      (task.loginDeviceId ?? device.id) === device.id,
  )
}

/** How many of the latest tasks that went wrong have left a diagnostic. */
function coverageOf(store: Store, tasks: PublishTask[]) {
  const open = tasks.filter(({ status }) => status !== 'published')
  const sample = open.slice(-SAMPLED_TASKS)
  const inReview = sample.filter(({ manualResult }) => manualResult?.result === 'reviewing')
  const logs = [...store.errorLogs.values()]
  const reported = sample.filter(
    (task) =>
      !inReview.includes(task) && logs.some(({ logContent }) => logContent.includes(task.id)),
  )
  return {
    sampledTasks: sample.length,
    withReport: reported.length,
    withoutReport: sample.length - inReview.length - reported.length,
    pendingPlatformReview: inReview.length,
    truncated: open.length > sample.length,
  }
}

function desiredPacks(store: Store, endpoint: PackEndpoint): object[] {
  const envelope = store.packManifests.get(endpoint)
  if (!envelope) return []
  const text = new TextDecoder().decode(fromBase64(envelope.manifest))
  const { packs, issuedAt } = JSON.parse(text) as { packs: object[]; issuedAt: string }
  return packs.map((pack) => ({ createdAt: issuedAt, ...pack }))
}
