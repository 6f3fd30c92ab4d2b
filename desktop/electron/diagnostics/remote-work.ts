import { sha256 } from '../core/digest.ts'
import { runOperation } from '../core/operation-context.ts'
import type { ControlCommandContext } from '../link/control-command.ts'
import type { AutomaticDiagnostics } from './outbox/automatic-diagnostics.ts'
import type { DiagnosticsSessions, VerifiedLogin } from './diagnostics-sessions.ts'

/** Collects what the owner's publishing windows show at present. */
export interface SceneRegistry {
  start: (job: SceneJob) => boolean | Promise<boolean>
}

export interface SceneJob {
  ownerId: string
  commandId: string
  /** Throws once the collection must stop. */
  assertCurrent: () => void
  record: (event: unknown) => Promise<void>
  finished: () => void
}

export interface RemoteWorkOptions {
  allowedSenders: ReadonlySet<number>
  sessions: Pick<DiagnosticsSessions, 'find'>
  outbox: Pick<AutomaticDiagnostics, 'record'>
}

const PUBLISHING_ACTIONS: Readonly<Record<string, string>> = {
  'start-publishing': 'queueStart',
  'pause-publishing': 'queueStop',
  'recheck-publishing-result': 'recheckReceipt',
}

/**
 * Runs what the service orders for a signed-in user, so that everything the work begins reports for
 * the user's window. An order for anybody else is answered with false and does nothing.
 */
export class RemoteWork {
  private readonly options: RemoteWorkOptions

  constructor(options: RemoteWorkOptions) {
    this.options = options
  }

  readonly runPublishingControl = <T>(
    kind: string,
    windowId: number,
    command: ControlCommandContext,
    run: () => T,
  ): T | false => {
    const action = Object.hasOwn(PUBLISHING_ACTIONS, kind) ? PUBLISHING_ACTIONS[kind] : undefined
    if (!action || !this.findLogin(windowId, command)) return false
    const tokenDigest = sha256(command.token)
    return runOperation({ windowId, role: 'publishing', action, tokenDigest }, run)
  }

  readonly runMonitoringControl = <T>(
    _kind: string,
    windowId: number,
    command: ControlCommandContext,
    run: () => T,
  ): T | false => {
    if (!this.findLogin(windowId, command)) return false
    const { token, commandId } = command
    const operation = { windowId, role: 'monitor', action: 'operation', commandId }
    return runOperation({ ...operation, tokenDigest: sha256(token) }, run)
  }

  readonly collectScenes = async (
    windowId: number,
    command: ControlCommandContext,
    scenes: SceneRegistry,
    finished: () => void,
  ): Promise<boolean> => {
    const { allowedSenders, sessions, outbox } = this.options
    const login = this.findLogin(windowId, command)
    if (!login) return false
    const { ownerId, commandId, signal } = command
    let admitted = false
    const assertCurrent = (): void => {
      const current = allowedSenders.has(windowId) && sessions.find({ windowId }) === login
      // Once admitted, the job outlives the command and its connection.
      if (!current || (!admitted && signal.aborted)) throw new Error('session-ended')
    }
    const record = async (event: unknown): Promise<void> => {
      assertCurrent()
      await outbox.record(windowId, event)
    }
    admitted = await scenes.start({ ownerId, commandId, assertCurrent, record, finished })
    return admitted
  }

  /** The window's login, if it is the one that the command was given for. */
  private findLogin(
    windowId: number,
    { ownerId, token, signal }: ControlCommandContext,
  ): VerifiedLogin | undefined {
    const { allowedSenders, sessions } = this.options
    if (signal.aborted || !allowedSenders.has(windowId)) return undefined
    const login = sessions.find({ windowId, tokenDigest: sha256(token) })
    return login?.ownerId === ownerId ? login : undefined
  }
}
