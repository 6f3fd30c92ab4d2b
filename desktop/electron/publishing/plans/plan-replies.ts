/** The service's replies as plans read them. A plan acts unattended, so a doubtful list fails whole. */
import { isPublishId, isSha256 } from '#bridge/identifiers.ts'
import { isPlatformKey, type PlatformKey } from '#bridge/platforms.ts'
import type { LiveAccount, PlanningSource } from '#bridge/publishing-plans.ts'
import { isText } from '#bridge/shapes.ts'
import { membersOf } from '../../core/foreign-data.ts'
import { isTaskStatus } from '../manager/task-row.ts'
import { publishFail } from '../publishing-error.ts'
import { isRowList } from './plan-values.ts'

/** Names a platform account, whatever its binding at the service. */
interface Account {
  platformKey: string
  accountId: string
}

export interface PlanTask extends Account, Record<string, unknown> {
  id: string
  articleId: string
  articleUserId: string
  platformAccountId: string
  platformKey: PlatformKey
  status: string
}

export interface PlanArticle {
  id: string
  title: string
  content: string
  createdAt: string
  /** The service's model has written it. */
  isGenerated: boolean
}

export function isSameAccount(one: Account, other: Account): boolean {
  return one.platformKey === other.platformKey && one.accountId === other.accountId
}

export function isAmong(members: readonly Account[], account: Account): boolean {
  return members.some((member) => isSameAccount(member, account))
}

/** Whether every member is still live, under the binding with which it was chosen. */
export function areLive(members: LiveAccount[], accounts: LiveAccount[]): boolean {
  return members.every((member) =>
    accounts.some((account) => account.id === member.id && isSameAccount(account, member)),
  )
}

/** The accounts that are active at the service and among the local ones. */
export function liveAccounts(reply: unknown, local: readonly Account[]): LiveAccount[] {
  if (!isRowList(reply, 5000)) failReply('账号列表无法核对')
  const isLocal = (row: Record<string, unknown>) =>
    local.some((own) => own.platformKey === row.platformKey && own.accountId === row.accountId)
  return reply
    .filter((row) => row.bound === true && row.status === 'active' && isLocal(row))
    .map(({ id, platformKey, accountId, accountName }) => {
      const isNamed = isPublishId(id) && isPublishId(accountId) && isText(accountName, 0, 200)
      if (!isNamed || !isPlatformKey(platformKey)) failReply('账号绑定信息无效')
      return { id, platformKey, accountId, accountName }
    })
}

export function sourceContext(reply: unknown, userId: string): PlanningSource {
  const sent = membersOf(reply)
  const { available, loginDeviceId, sourceUserId, sourceReview } = sent
  if (sent.version === 1 && sent.userId === userId && typeof loginDeviceId === 'string') {
    const source = { ...sent, version: 1 as const, userId, loginDeviceId }
    if (available === false) return { ...source, available }
    if (available === true && isPublishId(sourceUserId) && isSha256(sourceReview)) {
      return { ...source, available, sourceUserId, sourceReview }
    }
  }
  return publishFail('PLANNING_SERVER_REQUIRED', '当前服务尚不支持周期计划，请更新服务后再启用')
}

export function taskRows(reply: unknown, ownerId: string): PlanTask[] {
  const tasks = membersOf(reply).tasks
  if (!Array.isArray(tasks) || tasks.length > 50_000) failReply('发布记录无法核对')
  const isOwnTask = (row: Record<string, unknown>): row is PlanTask =>
    row.userId === ownerId &&
    [row.id, row.articleId, row.articleUserId, row.accountId, row.platformAccountId].every(
      isPublishId,
    ) &&
    isPlatformKey(row.platformKey) &&
    isTaskStatus(row.status)
  if (!isRowList(tasks, Infinity) || !tasks.every(isOwnTask)) {
    failReply('发布记录不完整，未选择新稿')
  }
  return tasks
}

/** The articles that are confirmed for clients, the oldest first. */
export function articleRows(reply: unknown): PlanArticle[] {
  const refusal = '文章库响应无效，未选择新稿'
  if (!isRowList(reply, 10_000)) failReply(refusal)
  return reply
    .flatMap(({ id, title, content, createdAt, via, clientConfirmed }): PlanArticle[] => {
      const hasTexts = isText(title, 0, 4096) && isText(content, 0, 2_000_000)
      if (!isPublishId(id) || !hasTexts) failReply(refusal)
      if (clientConfirmed === false) return []
      const created = typeof createdAt === 'string' ? createdAt : ''
      return [{ id, title, content, createdAt: created, isGenerated: via === 'llm' }]
    })
    .toSorted((a, b) => a.createdAt.localeCompare(b.createdAt) || a.id.localeCompare(b.id))
}

function failReply(message: string): never {
  publishFail('INVALID_SERVER_RESPONSE', message)
}
