import { errorMessage } from '../../../api/replies.ts'
import { ApiError } from '../../../api/request.ts'
import { isDefiniteRefusal } from '../../../api/write-outcome.ts'
import { ensure } from '../../../contracts/readers.ts'
import {
  checkDeveloperKeyExpiry,
  checkDeveloperKeyName,
  parseDeveloperKeyList,
  type CreatedDeveloperKey,
  type DeveloperKeyRecord,
  type KeyKind,
  type KeyScope,
} from '../../../contracts/settings/developer-keys.ts'
import { currentOwner, isCurrentOwner } from '../../../session/owner.ts'
import { writeTabRecord } from '../../../session/tab-storage.ts'
import {
  findOutcome,
  keysSince,
  parseStoredOperation,
  pendingKeyStorageKey,
  requestKeyList,
  sendKeyOperation,
  type KeyCreation,
  type KeyOperation,
  type KeyOutcome,
} from './key-operation.ts'

export interface KeyView {
  keys?: DeveloperKeyRecord[]
  loading: boolean
  listError: string
  operationError: string
  notice: string
  /** `resolved`: its outcome is known, but the browser still holds its record. */
  pending?: { operation: KeyOperation; phase: 'submitting' | 'unknown' | 'resolved' }
  created?: CreatedDeveloperKey
  storageBlocked: boolean
  /** A list was read since the pending operation began. */
  reviewed: boolean
  /**
   * Keys that a settled create may have left behind. The browser repeats a request by itself when
   * a kept connection breaks, so one click can make several, of which the user sees one at most.
   */
  strayIds: string[]
}

export const UNREAD_KEYS: KeyView = {
  loading: true,
  listError: '',
  operationError: '',
  notice: '',
  storageBlocked: false,
  reviewed: false,
  strayIds: [],
}

/** The listed keys that may stem from a create whose receipt never came. */
export function keyCandidates({ keys = [], pending, reviewed }: KeyView): DeveloperKeyRecord[] {
  const operation = pending?.operation
  return reviewed && operation?.action === 'create' ? keysSince(operation, keys) : []
}

/**
 * Guards the writes of one user's keys of one kind. The service knows no request id for them, so each
 * is stored before it is sent, blocks all others until it is settled, and a create is never resent.
 */
export class DeveloperKeyManager {
  private readonly owner = currentOwner()
  private readonly scope: KeyScope
  private readonly onChange: (view: KeyView) => void
  private readonly disposal = new AbortController()
  private reading: AbortController | undefined
  /** A create that has its receipt, until the next list has shown whether it made further keys. */
  private answered: KeyCreation | undefined
  private view = UNREAD_KEYS

  constructor(kind: KeyKind, onChange: (view: KeyView) => void) {
    this.scope = { userId: this.owner.userId, kind }
    this.onChange = onChange
    this.restore()
  }

  isCurrent(): boolean {
    return !this.disposal.signal.aborted && isCurrentOwner(this.owner)
  }

  async load(): Promise<void> {
    if (!this.isCurrent()) return
    this.reading?.abort()
    const { signal } = (this.reading = new AbortController())
    const counts = () => this.isCurrent() && !signal.aborted
    this.change({ loading: true, listError: '', reviewed: false })
    try {
      const keys = parseDeveloperKeyList(await requestKeyList(this.scope.kind, signal), this.scope)
      if (!counts()) return
      this.change({ keys, loading: false, reviewed: true })
      if (this.answered) this.noteStrays(keysSince(this.answered, keys).map(({ id }) => id))
      this.answered = undefined
      const { pending } = this.view
      const outcome = pending?.phase === 'unknown' && findOutcome(pending.operation, keys)
      if (outcome) this.settle(outcome)
    } catch (error) {
      if (!counts()) return
      const listError = errorMessage(error, 'API Key 列表加载失败，请重试')
      this.change({ keys: undefined, loading: false, listError })
    }
  }

  async create(name: string, expiry: string): Promise<void> {
    const keys = this.requireWritable()
    await this.begin({
      action: 'create',
      name: checkDeveloperKeyName(name),
      expiresAt: checkDeveloperKeyExpiry(expiry),
      beforeIds: keys.map(({ id }) => id),
    })
  }

  /** Enables a disabled key, and disables an enabled one. */
  async update({ id, name, status }: DeveloperKeyRecord): Promise<void> {
    const listed = this.requireWritable().find((key) => key.id === id)
    ensure(listed?.status === status, 'Key 状态已变化，请重新核对')
    await this.begin({
      action: 'update',
      id,
      name,
      status: status === 'active' ? 'disabled' : 'active',
    })
  }

  async remove({ id, name }: DeveloperKeyRecord): Promise<void> {
    ensure(
      this.requireWritable().some((key) => key.id === id),
      'Key 记录已变化，请重新核对',
    )
    await this.begin({ action: 'delete', id, name })
  }

  /** Deletes a key whose full text was lost. The delete takes the place of the open create. */
  async revokeCandidate(id: string): Promise<void> {
    ensure(this.isCurrent() && this.view.pending?.phase === 'unknown', '请先核对待确认的创建结果')
    const candidates = keyCandidates(this.view)
    const candidate = candidates.find((key) => key.id === id)
    ensure(candidate !== undefined, '候选记录已变化，请重新加载列表')
    const strayIds = candidates.filter((key) => key !== candidate).map((key) => key.id)
    await this.begin({ action: 'delete', id, name: candidate.name, strayIds }, true)
  }

  async retry(): Promise<void> {
    const { pending } = this.view
    if (!this.isCurrent() || pending?.phase !== 'unknown') return
    ensure(
      pending.operation.action !== 'create',
      '创建结果尚未确认，不能重复提交；请刷新并核对列表',
    )
    await this.send(pending.operation, true)
  }

  clearResolved(): void {
    const { pending, notice } = this.view
    if (this.isCurrent() && pending?.phase === 'resolved') this.settle({ notice })
  }

  hideCreated(): void {
    this.change({ created: undefined })
  }

  dispose(): void {
    this.disposal.abort()
    this.reading?.abort()
    this.hideCreated()
  }

  private restore(): void {
    try {
      const stored = sessionStorage.getItem(pendingKeyStorageKey(this.scope))
      if (stored === null) return
      const operation = parseStoredOperation(JSON.parse(stored), this.scope)
      this.change({ pending: { operation, phase: 'unknown' } })
    } catch {
      this.change({
        storageBlocked: true,
        operationError: '无法读取待核对操作。请先核查 Key 记录和浏览器存储，暂不能新建或修改。',
      })
    }
  }

  /** The list on which a new write may be decided. */
  private requireWritable(): DeveloperKeyRecord[] {
    const { keys, loading, pending, storageBlocked } = this.view
    ensure(this.isCurrent(), '登录账号已变化，操作已取消')
    ensure(!storageBlocked && !pending, '请先核对上一笔 Key 操作')
    ensure(keys !== undefined && !loading, '请先成功读取当前 Key 列表')
    return keys
  }

  private async begin(operation: KeyOperation, repeat = false): Promise<void> {
    const stored = writeTabRecord(pendingKeyStorageKey(this.scope), { ...this.scope, operation })
    ensure(stored, '无法暂存操作，请求尚未发送')
    await this.send(operation, repeat)
  }

  /** A repeated write may be refused because its first send took effect, so a refusal settles none. */
  private async send(operation: KeyOperation, repeat: boolean): Promise<void> {
    const pending = { operation, phase: 'submitting' } as const
    this.change({ pending, operationError: '', notice: '', reviewed: false })
    try {
      const outcome = await sendKeyOperation(operation, this.scope, this.disposal.signal)
      if (!this.isCurrent()) return
      if (operation.action === 'create' && outcome.created) {
        this.answered = { ...operation, beforeIds: [...operation.beforeIds, outcome.created.id] }
      }
      this.settle(outcome)
      void this.load()
    } catch (error) {
      if (!this.isCurrent()) return
      if (!repeat && isRefusal(error)) this.settle({ notice: '' })
      else {
        this.change({ pending: { operation, phase: 'unknown' } })
        // The list may already tell what became of it.
        void this.load()
      }
      this.change({
        operationError: errorMessage(error, '网络连接中断，操作结果尚未确认，请核对原操作。'),
      })
    }
  }

  private settle({ notice, gone, created = this.view.created }: KeyOutcome): void {
    const { pending } = this.view
    if (pending?.operation.action === 'delete') this.noteStrays(pending.operation.strayIds ?? [])
    const cleared = writeTabRecord(pendingKeyStorageKey(this.scope), undefined)
    this.change({
      notice,
      created: created?.id === gone ? undefined : created,
      pending: pending && !cleared ? { ...pending, phase: 'resolved' } : undefined,
      operationError: cleared ? '' : '操作结果已确认，但暂存清理失败。请重试清理后再操作。',
    })
  }

  private noteStrays(ids: string[]): void {
    this.change({ strayIds: [...this.view.strayIds, ...ids] })
  }

  private change(part: Partial<KeyView>): void {
    this.view = { ...this.view, ...part }
    if (this.isCurrent()) this.onChange(this.view)
  }
}

/** Of a first send. A 401 has turned that one away at the door, and there was no other. */
function isRefusal(error: unknown): boolean {
  return isDefiniteRefusal(error) || (error instanceof ApiError && error.status === 401)
}
