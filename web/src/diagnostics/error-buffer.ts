import { formatBeijingTime } from '../domain/time/beijing-time.ts'
import { isExpectedFailure } from './expected-failure.ts'
import { redactDiagnosticText } from './redaction.ts'

const MAX_MESSAGE = 8000
const MAX_STACK = 12_000

interface Entry {
  sequence: number
  time: string
  source: string
  message: string
  stack: string
}

export interface BufferSnapshot {
  /** The number of the last entry recorded, even if it has been dropped since. */
  checkpoint: number
  latestErrorSummary: string
  /** The newest entry first. */
  logContent: string
}

/** The last failures of the console. Holds no secrets, and stays small however often one repeats. */
export class RendererErrorBuffer {
  private readonly maxEntries: number
  private readonly maxLength: number
  private entries: Entry[] = []
  private lastSequence = 0

  constructor(maxEntries: number, maxLength: number) {
    this.maxEntries = maxEntries
    this.maxLength = maxLength
  }

  record(source: string, error: unknown, stack = ''): void {
    if (isExpectedFailure(error)) return
    const message = redactDiagnosticText(messageOf(error)).slice(0, MAX_MESSAGE)
    if (message.trim() === '') return
    const trace = stack || (error instanceof Error && error.stack) || ''
    this.lastSequence += 1
    this.entries.push({
      sequence: this.lastSequence,
      time: new Date().toISOString(),
      source: source.replace(/[^A-Za-z\d.-]/gu, '').slice(0, 64),
      message,
      stack: redactDiagnosticText(trace).slice(0, MAX_STACK),
    })
    while (this.entries.length > this.maxEntries || this.length() > this.maxLength) {
      this.entries.shift()
    }
  }

  snapshot(): BufferSnapshot {
    const newestFirst = this.entries.toReversed()
    return {
      checkpoint: this.lastSequence,
      latestErrorSummary: newestFirst[0]?.message.slice(0, 500) ?? '',
      logContent: newestFirst.map(writeEntry).join('\n'),
    }
  }

  clearThrough(checkpoint: number): void {
    this.entries = this.entries.filter(({ sequence }) => sequence > checkpoint)
  }

  clear(): void {
    this.entries = []
  }

  private length(): number {
    return this.entries.reduce((sum, { message, stack }) => sum + message.length + stack.length, 0)
  }
}

function messageOf(error: unknown): string {
  if (error instanceof Error) return `${error.name}: ${error.message}`
  return typeof error === 'string' ? error : 'Unexpected error'
}

function writeEntry({ time, source, message, stack }: Entry): string {
  const milliseconds = time.slice(19, 23)
  const beijing = `${formatBeijingTime(time, 'seconds').replace(' ', 'T')}${milliseconds}+08:00`
  return `${beijing} [renderer] [${source}] ${message}${stack && `\n${stack}`}`
}
