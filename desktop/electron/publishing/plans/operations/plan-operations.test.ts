import { join } from 'node:path'
import { expect, test } from 'vitest'
import { plainEncryption } from '../../../core/testing.ts'
import { DAY_MS } from '../../../core/beijing-time.ts'
import type { OwnerDocument } from '../../journal/owner-document.ts'
import { PublishingJournal } from '../../journal/publishing-journal.ts'
import { refusal } from '../../testing.ts'
import { ENQUEUE, planScene } from '../testing.ts'

test('an edit keeps the rounds, takes the group as it is now, and leaves the plan paused', async () => {
  const { scene, form, ask, act, run, target } = await planScene()
  await run()
  await scene.authorize('csdn')
  const group = { id: form.config.groupId, version: 1, name: '全部账号' }
  const edited = await ask({ action: 'saveGroup', ...group, accountIds: ['demo-row-csdn'] })
  expect(edited.plans).toMatchObject([{ groupVersion: 1, members: [{ platformKey: 'zhihu' }] }])

  const config = { ...form.config, firstAt: new Date(scene.now() + DAY_MS).toISOString() }
  const save = async (changes = {}) =>
    ask({ action: 'savePlan', ...form, ...(await target()), config: { ...config, ...changes } })
  await expect(save()).rejects.toEqual(refusal('PLAN_ACTIVE'))
  await act('pausePlan')
  await expect(save({ maxRounds: 1 })).rejects.toThrow('最大轮数须大于已安排轮数')
  expect((await save()).plans).toMatchObject([
    { state: 'paused', rounds: 1, nextAt: config.firstAt, members: [{ platformKey: 'csdn' }] },
  ])
})

test('refused requests change nothing', async () => {
  const { host, form, target } = await planScene()
  const { plans, planStore, context } = host
  const plan = await target()
  const before = await planStore.read(context)
  const newGroup = { action: 'saveGroup', name: '新分组', accountIds: ['demo-row-zhihu'] }
  const refused: [object, string][] = [
    [{ action: 'list', more: 1 }, '分组或周期计划参数无效'],
    [{ action: 'run' }, '计划操作无效'],
    [{ action: 'pausePlan' }, '缺少设置标识'],
    [{ action: 'pausePlan', ...plan, version: plan.version - 1 }, '设置已变化'],
    [{ action: 'deletePlan', ...plan }, '请先暂停计划'],
    [{ action: 'deleteGroup', id: form.config.groupId, version: 1 }, '请先暂停使用该分组的计划'],
    [{ ...newGroup, name: ' 全部账号 ' }, '分组名称已存在'],
    [{ ...newGroup, accountIds: ['demo-row-csdn'] }, '请选择本机已授权的有效账号'],
    [{ action: 'savePlan', ...form }, '同名计划已存在'],
    [{ action: 'savePlan', ...form, sourceReview: 'f'.repeat(64) }, '文章来源已变化'],
  ]
  for (const [request, message] of refused) {
    await expect(plans.operation(context, request)).rejects.toThrow(message)
  }
  await host.manager.stopForUpdate()
  await expect(plans.operation(context, newGroup)).rejects.toEqual(refusal('UPDATE_INSTALLING'))
  expect([await planStore.read(context), plans.busy()]).toEqual([before, false])
})

test('a plan that ran out with its request unsettled gets new times, and then sends it', async () => {
  const { scene, faults, ask, act, run, target } = await planScene({
    endsAt: '2026-03-05T00:00:00.000Z',
  })
  faults.add(ENQUEUE, { kind: 'request-lost' })
  const { pending } = await run()
  scene.advance(DAY_MS)
  await act('pausePlan')
  await expect(act('enablePlan')).rejects.toEqual(refusal('PLAN_EXPIRED'))

  const firstAt = new Date(scene.now()).toISOString()
  const endsAt = new Date(scene.now() + DAY_MS).toISOString()
  const moved = await ask({ action: 'reschedulePendingPlan', ...(await target()), firstAt, endsAt })
  expect(moved.plans).toMatchObject([{ state: 'unconfirmed', enabled: false, hasPending: true }])
  expect(moved.plans[0]).not.toHaveProperty('pending')
  await act('enablePlan')
  expect((await run()).history).toMatchObject([{ requestId: pending?.requestId }])
})

test('a plan can be stopped while the service is away', async () => {
  const { faults, ask, act } = await planScene()
  faults.add('GET /*', { kind: 'request-lost' }, Infinity)
  await expect(ask({ action: 'list' })).rejects.toEqual(refusal('CLOUD_UNAVAILABLE'))
  expect((await act('pausePlan')).plans).toMatchObject([{ state: 'paused' }])
})

test('listing records the round of a paused plan whose answer was lost', async () => {
  const { faults, ask, act, run } = await planScene()
  faults.add(ENQUEUE, { kind: 'reply-lost' })
  await run()
  await act('pausePlan')
  expect((await ask({ action: 'list' })).plans).toMatchObject([{ state: 'paused', rounds: 1 }])
})

test('a plan is free again once the account of a request that never arrived was unbound', async () => {
  const { store, faults, ask, act, run } = await planScene()
  faults.add(ENQUEUE, { kind: 'request-lost' })
  await run()
  await act('pausePlan')
  const account = store.platformAccounts.get('demo-row-zhihu')!
  store.platformAccounts.get('demo-row-csdn')!.status = 'unbound'
  account.status = 'expired'
  expect((await ask({ action: 'list' })).plans).toMatchObject([{ hasPending: true }])
  account.status = 'unbound'
  expect((await ask({ action: 'list' })).plans).toMatchObject([{ hasPending: false }])
  expect((await act('deletePlan')).plans).toEqual([])
})

test('a stored request for other accounts than those of its plan is neither sent nor replaced', async () => {
  const { scene, host, faults, ask, run, tasks } = await planScene()
  faults.add(ENQUEUE, { kind: 'request-lost' })
  await run()
  const data = await host.planStore.read(host.context)
  data.plans[0]!.pending!.body.platformAccounts = ['demo-row-csdn']
  const root = join(scene.folder, 'plans')
  const journal = new PublishingJournal<OwnerDocument>({ root, encryption: plainEncryption })
  const key = host.planStore.key(host.context)
  const record = await journal.write(key, 'state', { deviceId: 'planning-state', data })

  const unreadable = refusal('PLAN_STORE_UNREADABLE')
  await expect(run()).rejects.toEqual(unreadable)
  const accountIds = ['demo-row-zhihu']
  await expect(ask({ action: 'saveGroup', name: '新', accountIds })).rejects.toEqual(unreadable)
  expect([await journal.read(key, 'state'), tasks()]).toEqual([record, []])
})
