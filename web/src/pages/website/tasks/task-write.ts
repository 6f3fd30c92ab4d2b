import { ConsoleApi } from '../../../api/index.ts'
import { asObject, isBoolean, optional, pick, text } from '../../../contracts/readers.ts'
import {
  normalizeWebsiteTask,
  type WebsiteTaskForm,
} from '../../../contracts/website/article-task.ts'
import { isValidPrice } from '../../../domain/prices.ts'
import { currentOwner } from '../../../session/owner.ts'
import { KeptRequests } from '../../../session/kept-requests.ts'

type SaveBody = WebsiteTaskForm & { expectedVersion?: string; expectedUnitCost?: number }

/** A write of a task, whole: it is sent again exactly as it was, with its key and its price. */
export type PendingTaskWrite = { id: string; key: string } & (
  | { kind: 'save'; body: SaveBody }
  | { kind: 'toggle'; version: string; enabled: boolean; expectedUnitCost?: number }
  | { kind: 'delete'; version: string }
)

const INVALID = '定时任务参数无效'
const slot = () =>
  new KeptRequests(`vyr-website-task-write:${currentOwner().userId}`, parseTaskWrite)

export function readTaskWrite(): PendingTaskWrite | undefined {
  return slot().read()
}

/** Throws when the write can't be kept: after a reload nobody would know that it was sent. */
export function storeTaskWrite(write: PendingTaskWrite | undefined): void {
  if (write) slot().keep(write)
  else slot().settle()
}

export function sendTaskWrite(write: PendingTaskWrite): Promise<unknown> {
  const { id, key } = write
  switch (write.kind) {
    case 'save':
      return id
        ? ConsoleApi.updateWebsiteTask(id, write.body, key)
        : ConsoleApi.createWebsiteTask(write.body, key)
    case 'toggle':
      return ConsoleApi.toggleWebsiteTask(
        id,
        write.enabled,
        write.version,
        key,
        write.expectedUnitCost,
      )
    case 'delete':
      return ConsoleApi.deleteWebsiteTask(id, write.version, key)
  }
}

function parseTaskWrite(stored: unknown): PendingTaskWrite | undefined {
  const { kind, body } = asObject(stored)
  const request = pick(stored, { id: text(), key: text() }, INVALID)
  const version = text()
  const expectedUnitCost = optional(isValidPrice)
  if (kind === 'delete') return { kind, ...request, ...pick(stored, { version }, INVALID) }
  if (kind === 'toggle') {
    const change = pick(stored, { version, enabled: isBoolean, expectedUnitCost }, INVALID)
    return { kind, ...request, ...change }
  }
  if (kind !== 'save') return undefined
  const expected = pick(body, { expectedVersion: optional(version), expectedUnitCost }, INVALID)
  return { kind, ...request, body: { ...normalizeWebsiteTask(body), ...expected } }
}
