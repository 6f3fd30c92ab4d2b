import { WebSocket } from 'ws'
import { hasLogin, isLoopbackHttp } from '../core/service-origin.ts'
import { lateConnection, type OpenConnection } from '../core/system-connection.ts'
import { reportConnection, type ConnectionDiagnosticSink } from './connection-diagnostic.ts'
import type { ControlHealth, LinkedLogin } from './connection-info.ts'
import { ControlBinding } from './control-binding.ts'
import { commandKinds, type ControlAction, type MonitorCommands } from './control-command.ts'

export interface DesktopControlOptions {
  apiBase: string
  /** What each kind of command does. Kinds without an action aren't offered to the service. */
  actions: Readonly<Record<string, ControlAction>>
  monitorCommands: MonitorCommands
  onDiagnostic: ConnectionDiagnosticSink
  openConnection: OpenConnection
  openSocket?: (address: string) => WebSocket
  clock?: () => number
  random?: () => number
  reconnectBaseMs?: number
}

/**
 * Keeps a connection to the service for every signed-in window, on which the service sends commands
 * for this computer.
 */
export class DesktopControl {
  private readonly options: DesktopControlOptions
  private readonly address: string
  private readonly capabilities: readonly string[]
  private readonly bindings = new Map<number, ControlBinding>()
  private disposed = false

  constructor(options: DesktopControlOptions) {
    const { apiBase, actions, monitorCommands } = options
    this.options = options
    this.address = controlAddress(apiBase)
    this.capabilities = commandKinds(monitorCommands).filter((kind) => Object.hasOwn(actions, kind))
  }

  /** The same login again changes nothing: one that the service has refused stays refused. */
  bind(windowId: number, { ownerId, token }: LinkedLogin): void {
    if (this.disposed || !ownerId || typeof token !== 'string' || token.length < 8) return
    const bound = this.bindings.get(windowId)
    if (bound?.ownerId === ownerId && bound.token === token) return
    bound?.end()

    const {
      actions,
      monitorCommands,
      onDiagnostic,
      openConnection,
      openSocket = (address) => connect(address, openConnection),
      clock = Date.now,
      random = Math.random,
      reconnectBaseMs = 1_000,
    } = this.options
    const binding = new ControlBinding({
      ownerId,
      token,
      capabilities: this.capabilities,
      monitorCommands,
      perform: ({ id, kind, taskId, monitor }, signal, sessionSignal) =>
        actions[kind]?.(windowId, {
          ownerId,
          token,
          signal,
          sessionSignal,
          commandId: id,
          taskId,
          monitor,
        }),
      onFailure: (connectionReason, closeCode) =>
        void reportConnection(onDiagnostic, windowId, 'CONTROL_CONNECTION_FAILED', {
          connectionReason,
          ...(closeCode !== undefined && { closeCode }),
        }),
      openSocket: () => openSocket(this.address),
      clock,
      random,
      reconnectBaseMs,
    })
    this.bindings.set(windowId, binding)
  }

  health(windowId: number, token?: string): ControlHealth | undefined {
    const binding = this.bindings.get(windowId)
    return token === undefined || binding?.token === token ? binding?.health : undefined
  }

  /** Whether the window is still under the service's command for this login. */
  matches(windowId: number, { ownerId, token }: LinkedLogin): boolean {
    const binding = this.bindings.get(windowId)
    return (
      binding?.ownerId === ownerId && binding.token === token && binding.health.state !== 'stopped'
    )
  }

  detach(windowId: number): void {
    this.bindings.get(windowId)?.end()
    this.bindings.delete(windowId)
  }

  dispose(): void {
    this.disposed = true
    for (const windowId of this.bindings.keys()) this.detach(windowId)
  }
}

function controlAddress(apiBase: string): string {
  const url = new URL('/api/desktop/control', apiBase)
  if (hasLogin(url) || (url.protocol !== 'https:' && !isLoopbackHttp(url))) {
    throw new Error('invalid-control-origin')
  }
  url.protocol = url.protocol === 'https:' ? 'wss:' : 'ws:'
  return url.href
}

function connect(address: string, openConnection: OpenConnection): WebSocket {
  return new WebSocket(address, {
    // Its types know only connections that are there at once.
    createConnection: lateConnection(() => openConnection(new URL(address))) as never,
    perMessageDeflate: false,
    // Well above what a message may hold: beyond it the socket closes by itself, with its own code.
    maxPayload: 1024 * 1024,
  })
}
