import { isUuid, isUuid4 } from '#bridge/identifiers.ts'
import { hasOnlyKeys } from '#bridge/shapes.ts'

/** What the service may order, besides the monitoring commands; clients announce them in this order. */
const COMMAND_KINDS = [
  'refresh-scripts',
  'refresh-monitor-scripts',
  'report-status',
  'flush-diagnostics',
  'start-publishing',
  'pause-publishing',
  'collect-publishing-scenes',
  'recheck-publishing-result',
  'update-client',
  'force-update-client',
  'check-platform-logins',
] as const

/** The monitoring commands with the rules for their parameters, which monitoring owns. */
export interface MonitorCommands {
  kinds: readonly string[]
  /** The normalised parameters; throws for any that the kind doesn't take. */
  parseInput: (kind: string, value: unknown) => unknown
}

/** A command names one of a few fixed things to do. It never carries code, files or addresses. */
export interface ControlCommand {
  type: 'command'
  id: string
  kind: string
  /** On the service's clock. */
  expiresAt: string
  taskId?: string
  monitor?: unknown
}

export interface ControlCommandContext {
  ownerId: string
  token: string
  /** Aborts when the command expires, its connection closes or the window's login ends. */
  signal: AbortSignal
  /** Aborts when the window's login ends. */
  sessionSignal: AbortSignal
  commandId: string
  taskId?: string
  monitor?: unknown
}

/** Carries a command out. True means that it is done, or recorded so that it surely will be. */
export type ControlAction = (windowId: number, context: ControlCommandContext) => unknown

export function commandKinds(monitor: MonitorCommands): string[] {
  return [...COMMAND_KINDS, ...monitor.kinds]
}

const COMMAND_KEYS = ['type', 'id', 'kind', 'expiresAt', 'taskId', 'monitor']

/** The command in a message of the service, or undefined when it isn't exactly one. */
export function parseControlCommand(
  message: Record<string, unknown>,
  monitorCommands: MonitorCommands,
): ControlCommand | undefined {
  const { type, id, kind, expiresAt, taskId } = message
  if (type !== 'command' || !hasOnlyKeys(message, COMMAND_KEYS)) return undefined
  if (!isUuid4(id) || typeof kind !== 'string' || typeof expiresAt !== 'string') return undefined
  if (!commandKinds(monitorCommands).includes(kind)) return undefined
  if (taskId !== undefined && !isUuid(taskId)) return undefined
  if ((taskId !== undefined) !== (kind === 'recheck-publishing-result')) return undefined
  try {
    const monitor = monitorCommands.parseInput(kind, message.monitor)
    return { type, id, kind, expiresAt, taskId, monitor }
  } catch {
    return undefined
  }
}
