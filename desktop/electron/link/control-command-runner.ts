import { deadline } from '../core/timers.ts'
import type { ControlCommand } from './control-command.ts'

/** No command may run longer, by the service's own rule. */
const COMMAND_MS = 30_000
const KNOWN_COMMANDS = 128

export type Acknowledgement = { type: 'ack'; id: string } & (
  | { status: 'received' | 'completed' }
  | { status: 'failed'; reason: 'operation-failed' | 'report-pending' }
)

export interface ControlCommandRunnerOptions {
  /** Carries a command out, as far as the signal lets it; only true means done. */
  perform: (command: ControlCommand, signal: AbortSignal) => unknown
  acknowledge: (acknowledgement: Acknowledgement) => void
  /** Aborts when the connection is over. */
  signal: AbortSignal
  /** The present time on the service's clock. */
  serviceTime: () => number
}

interface KnownCommand {
  contents: string
  /** The latest one, which the service gets again when it repeats the command. */
  acknowledgement: Acknowledgement
}

/** Carries out the commands of one connection, one at a time and none twice. */
export class ControlCommandRunner {
  private readonly options: ControlCommandRunnerOptions
  private readonly known = new Map<string, KnownCommand>()
  private busy = false

  constructor(options: ControlCommandRunnerOptions) {
    this.options = options
  }

  take(command: ControlCommand): void {
    const { acknowledge, serviceTime } = this.options
    const leftMs = Date.parse(command.expiresAt) - serviceTime()
    if (!(leftMs > 0 && leftMs <= COMMAND_MS)) return
    const { id, kind, taskId, monitor } = command
    const contents = JSON.stringify([kind, taskId, monitor])
    const known = this.known.get(id)
    if (known) {
      if (known.contents === contents) acknowledge(known.acknowledgement)
    } else if (this.busy) {
      // Not remembered: the service may send it again once this computer is free.
      acknowledge({ type: 'ack', id, status: 'failed', reason: 'operation-failed' })
    } else {
      void this.run(command, contents, leftMs)
    }
  }

  private async run(command: ControlCommand, contents: string, leftMs: number): Promise<void> {
    const { perform, acknowledge, signal, serviceTime } = this.options
    const { id, expiresAt } = command
    const entry: KnownCommand = {
      contents,
      acknowledgement: { type: 'ack', id, status: 'received' },
    }
    this.remember(id, entry)
    acknowledge(entry.acknowledgement)

    this.busy = true
    let done = false
    try {
      done = (await perform(command, deadline(Math.ceil(leftMs), signal))) === true
    } catch {
      // Why it failed stays here; diagnostics have their own road.
    }
    this.busy = false
    if (signal.aborted) return
    entry.acknowledgement = outcome(command, done)
    // Later it would answer a command that the service has given up.
    if (serviceTime() < Date.parse(expiresAt)) acknowledge(entry.acknowledgement)
  }

  private remember(id: string, entry: KnownCommand): void {
    this.known.set(id, entry)
    const [oldest] = this.known.keys()
    if (this.known.size > KNOWN_COMMANDS) this.known.delete(oldest!)
  }
}

function outcome({ id, kind }: ControlCommand, done: boolean): Acknowledgement {
  if (done) return { type: 'ack', id, status: 'completed' }
  const reason = kind === 'flush-diagnostics' ? 'report-pending' : 'operation-failed'
  return { type: 'ack', id, status: 'failed', reason }
}
