import { isRecord } from '#bridge/shapes.ts'
import { ConsoleApi } from '../../../api/index.ts'
import { ensure, listOf, nameList } from '../../../contracts/readers.ts'
import {
  isKeyLabel,
  isKeyStatus,
  isOptionalTime,
  MAX_LISTED_KEYS,
  parseCreatedDeveloperKey,
  parseDeveloperKeyRecord,
  type CreatedDeveloperKey,
  type DeveloperKeyRecord,
  type KeyKind,
  type KeyScope,
  type KeyStatus,
} from '../../../contracts/settings/developer-keys.ts'

/** One write of a key, as it is stored before it is sent. It never holds a full key. */
export type KeyOperation =
  | KeyCreation
  | { action: 'update'; id: string; name: string; status: KeyStatus }
  /** A delete that ends a create in doubt remembers the other keys that may stem from it. */
  | { action: 'delete'; id: string; name: string; strayIds?: string[] }

export interface KeyCreation {
  action: 'create'
  name: string
  expiresAt: string
  beforeIds: string[]
}

export interface KeyOutcome {
  notice: string
  created?: CreatedDeveloperKey
  /** The id of a key that no longer exists. */
  gone?: string
}

export const STATUS_WORDS = { active: '启用', disabled: '停用' }

const PORTS = {
  article: {
    list: ConsoleApi.articleApiKeys,
    create: ConsoleApi.createArticleApiKey,
    update: ConsoleApi.updateArticleApiKey,
    remove: ConsoleApi.deleteArticleApiKey,
  },
  monitor: {
    list: ConsoleApi.monitorApiKeys,
    create: ConsoleApi.createMonitorApiKey,
    update: ConsoleApi.updateMonitorApiKey,
    remove: ConsoleApi.deleteMonitorApiKey,
  },
}

export function requestKeyList(kind: KeyKind, signal: AbortSignal): Promise<unknown> {
  return PORTS[kind].list({ signal })
}

/** Sends the operation. Fails unless the receipt is that of exactly this operation. */
export async function sendKeyOperation(
  operation: KeyOperation,
  scope: KeyScope,
  signal: AbortSignal,
): Promise<KeyOutcome> {
  const ports = PORTS[scope.kind]
  const options = { signal, retainSession: true }
  switch (operation.action) {
    case 'create': {
      const { name, expiresAt, beforeIds } = operation
      const created = parseCreatedDeveloperKey(
        await ports.create(name, { ...options, expiresAt }),
        scope,
      )
      ensure(
        created.name === name && created.status === 'active' && !beforeIds.includes(created.id),
        '创建回执与本次确认内容不一致',
      )
      ensure(
        created.expiresAt.startsWith(expiresAt.slice(0, 10)),
        '创建回执有效期与本次确认内容不一致',
      )
      return { notice: 'Key 已创建，完整密钥仅此次可见，请立即保存。', created }
    }
    case 'update': {
      const { id, status } = operation
      const record = parseDeveloperKeyRecord(await ports.update(id, status, options), scope)
      ensure(record.id === id && record.status === status, '更新回执与目标状态不一致，请核对列表')
      return { notice: `Key 已${STATUS_WORDS[status]}` }
    }
    case 'delete': {
      const reply = await ports.remove(operation.id, options)
      ensure(isRecord(reply) && reply.ok === true, '删除回执无法确认，请核对列表')
      return { notice: 'Key 已删除', gone: operation.id }
    }
  }
}

/** What a list proves of an operation in doubt. Of a create it proves nothing: names may repeat. */
export function findOutcome(
  operation: KeyOperation,
  keys: readonly DeveloperKeyRecord[],
): KeyOutcome | undefined {
  if (operation.action === 'create') return undefined
  const listed = keys.find(({ id }) => id === operation.id)
  if (!listed) {
    const ending = operation.action === 'update' ? '，原状态更新已终止' : ''
    return { notice: `已核对：该 Key 已删除${ending}`, gone: operation.id }
  }
  if (operation.action === 'update' && listed.status === operation.status) {
    return { notice: `已核对：Key 已${STATUS_WORDS[listed.status]}` }
  }
  return undefined
}

/** The keys of its name that have appeared since a create was asked for. */
export function keysSince(
  { name, beforeIds }: KeyCreation,
  keys: readonly DeveloperKeyRecord[],
): DeveloperKeyRecord[] {
  return keys.filter((key) => key.name === name && !beforeIds.includes(key.id))
}

export function pendingKeyStorageKey({ userId, kind }: KeyScope): string {
  return `vyr-developer-key-pending:${encodeURIComponent(userId)}:${kind}`
}

export function parseStoredOperation(stored: unknown, scope: KeyScope): KeyOperation {
  const damaged = 'The stored key operation is damaged'
  ensure(isRecord(stored) && stored.userId === scope.userId && stored.kind === scope.kind, damaged)
  ensure(isRecord(stored.operation), damaged)
  const { action, id, name, status, beforeIds, strayIds, expiresAt = '' } = stored.operation
  ensure(isKeyLabel(name), damaged)
  if (action === 'create') {
    ensure(listOf(isKeyLabel, MAX_LISTED_KEYS)(beforeIds) && isOptionalTime(expiresAt), damaged)
    return { action, name, expiresAt, beforeIds }
  }
  ensure(isKeyLabel(id), damaged)
  if (action === 'delete') return { action, id, name, strayIds: nameList(strayIds) }
  ensure(action === 'update' && isKeyStatus(status), damaged)
  return { action, id, name, status }
}
