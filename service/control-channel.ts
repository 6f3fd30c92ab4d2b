import { isRecord } from '#bridge/shapes.ts'
import { findSession, type Session } from './sessions.ts'
import type { Store } from './store.ts'

/** A command for one computer, with what became of it. */
export interface DeviceCommand {
  id: string
  kind: string
  accountId: string
  deviceId?: string
  /** Only the demo's receipts are ever queued, expired or cancelled. */
  status: 'issued' | 'completed' | 'failed' | 'unconfirmed' | 'queued' | 'expired' | 'cancelled'
  reason?: string
  createdAt: string
  expiresAt: string
  receivedAt?: string
  /** What the client reported of the work itself, which goes on after the command was answered. */
  operation?: Record<string, unknown>
}

/** The open connection of one client, whatever carries it. */
export interface ControlSocket {
  send(text: string): void
  close(code: number, reason?: string): void
}

interface Connection {
  socket: ControlSocket
  session: Session
  capabilities: unknown[]
  pings: ReturnType<typeof setInterval>
  /** Told the outcome of each command, by its id. */
  waiting: Map<string, (outcome: Outcome) => void>
}

const PING_MS = 30_000
/** Clients ignore a command that could still run more than 30 s from now. */
const COMMAND_MS = 25_000

/** Keeps the connections on which clients wait for commands, and sends these. */
export class ControlChannel {
  private readonly store: Store
  private readonly connections = new Set<Connection>()

  constructor(store: Store) {
    this.store = store
  }

  /** Takes over a connection that was just opened. It must hand on every message and its end. */
  open(socket: ControlSocket): { receive: (text: string) => void; closed: () => void } {
    let connection: Connection | undefined
    return {
      receive: (text) => {
        const message = parse(text)
        if (connection) this.hear(connection, message)
        else connection = this.authenticate(socket, message)
      },
      closed: () => connection && this.forget(connection),
    }
  }

  /** Whether a client listens. The id names a computer, or an account signed in on one. */
  isConnected(id: string): boolean {
    return this.find(id) !== undefined
  }

  /** The kinds of command that a client has announced. None when it doesn't listen. */
  capabilitiesOf(id: string): unknown[] | undefined {
    return this.find(id)?.capabilities
  }

  /** Records a command that waits for its answer. Sending it is the caller's matter. */
  issue(order: Pick<DeviceCommand, 'id' | 'kind' | 'accountId' | 'deviceId'>): DeviceCommand {
    const createdAt = this.store.now()
    const command: DeviceCommand = {
      ...order,
      status: 'issued',
      createdAt: createdAt.toISOString(),
      expiresAt: new Date(createdAt.getTime() + COMMAND_MS).toISOString(),
    }
    this.store.deviceCommands.set(command.id, command)
    return command
  }

  /**
   * Sends a command once and resolves when its outcome is known, which is at the latest when it
   * expires. Commands for clients that don't listen fail at once; none is kept for later.
   */
  async send(
    id: string,
    kind: string,
    parameters: { taskId?: string; monitor?: unknown } = {},
    commandId: string = crypto.randomUUID(),
  ): Promise<DeviceCommand> {
    const connection = this.find(id)
    const command = this.issue({
      id: commandId,
      kind,
      accountId: connection?.session.accountId ?? id,
      deviceId: connection?.session.deviceId,
    })
    if (!connection) return Object.assign(command, failed('offline'))
    if (!connection.capabilities.includes(kind)) {
      return Object.assign(command, failed('unsupported-client'))
    }

    const { expiresAt } = command
    const message = { type: 'command', id: command.id, kind, expiresAt, ...parameters }
    const outcome = await new Promise<Outcome>((resolve) => {
      const expiry = setTimeout(resolve, COMMAND_MS, { status: 'unconfirmed', reason: 'timeout' })
      connection.waiting.set(command.id, (known) => {
        clearTimeout(expiry)
        resolve(known)
      })
      connection.socket.send(JSON.stringify(message))
    })
    connection.waiting.delete(command.id)
    return Object.assign(command, outcome)
  }

  /** Ends a client's connection: 1008 and 4001 for good, any other code until it comes back. */
  disconnect(id: string, code = 1012): void {
    this.find(id)?.socket.close(code)
  }

  /** Hears that a test has moved the time on. No connection outlasts the pings that it missed. */
  timeMoved(byMs: number): void {
    for (const connection of this.connections) {
      if (byMs <= PING_MS) {
        this.ping(connection)
      } else {
        connection.socket.close(1012)
        this.forget(connection)
      }
    }
  }

  private find(id: string): Connection | undefined {
    return [...this.connections].find(
      ({ session }) => session.deviceId === id || session.accountId === id,
    )
  }

  private authenticate(
    socket: ControlSocket,
    message: Record<string, unknown>,
  ): Connection | undefined {
    const { type, token, capabilities } = message
    const signedIn = typeof token === 'string' ? findSession(this.store, token) : undefined
    if (type !== 'authenticate' || !signedIn) {
      socket.close(1008, 'session-rejected')
      return undefined
    }
    const { session } = signedIn
    for (const earlier of this.connections) {
      const same = session.deviceId
        ? earlier.session.deviceId === session.deviceId
        : earlier.session === session
      if (!same) continue
      earlier.socket.close(4001, 'replaced')
      // Its end is heard of later. Commands from now on belong to the new connection.
      this.forget(earlier)
    }
    const connection: Connection = {
      socket,
      session,
      capabilities: Array.isArray(capabilities) ? capabilities : [],
      pings: setInterval(() => this.ping(connection), PING_MS),
      waiting: new Map(),
    }
    this.connections.add(connection)
    const serverTime = this.store.now().getTime()
    socket.send(JSON.stringify({ type: 'ready', protocol: 1, serverTime }))
    return connection
  }

  private ping({ socket, session }: Connection): void {
    if (findSession(this.store, session.token)) {
      socket.send(JSON.stringify({ type: 'ping', nonce: crypto.randomUUID() }))
    } else {
      socket.close(1008, 'session-ended')
    }
  }

  private hear({ waiting }: Connection, message: Record<string, unknown>): void {
    const { type, id, status, reason } = message
    const command = type === 'ack' ? this.store.deviceCommands.get(String(id)) : undefined
    if (!command) return
    if (status === 'received') command.receivedAt = this.store.now().toISOString()
    if (status === 'completed') waiting.get(command.id)?.({ status })
    if (status === 'failed') waiting.get(command.id)?.(failed(String(reason)))
  }

  private forget(connection: Connection): void {
    clearInterval(connection.pings)
    this.connections.delete(connection)
    for (const tell of connection.waiting.values()) {
      tell({ status: 'unconfirmed', reason: 'disconnected' })
    }
  }
}

type Outcome = Pick<DeviceCommand, 'status' | 'reason'>

function failed(reason: string): Outcome {
  return { status: 'failed', reason }
}

function parse(text: string): Record<string, unknown> {
  try {
    const message: unknown = JSON.parse(text)
    return isRecord(message) ? message : {}
  } catch {
    return {}
  }
}
