import type { UpdateBlockReason } from '#bridge/update-channel.ts'

/** Work that an update has to wait for. */
export interface WorkBlock {
  reason: UpdateBlockReason
  busy: () => boolean
  /** It does more than to look whether there is something to do. */
  isAtWork?: () => boolean
  /** It waits itself, for somebody whom nobody can hurry. */
  isHeldUp?: () => boolean
}

/** Knows what the host is doing, so that an update never interrupts it. */
export class NativeWork {
  /** One entry for each piece of work in progress. It outlives the services. */
  readonly operations = new Set<object>()
  /** The first one that is busy names the reason. */
  blocks: WorkBlock[] = []
  private readonly openWindows: () => number

  constructor(openWindows: () => number) {
    this.openWindows = openWindows
  }

  /** Notes a piece of work until the returned function is called. */
  begin(): () => void {
    const operation = {}
    this.operations.add(operation)
    return () => this.operations.delete(operation)
  }

  async during<T>(work: () => T | Promise<T>): Promise<T> {
    const end = this.begin()
    try {
      return await work()
    } finally {
      end()
    }
  }

  /**
   * Whether only people can end what an update waits for: they have yet to do their part in a task, or to
   * close a window. That may take hours.
   */
  get isHeldUp(): boolean {
    const busy = this.blocks.filter((block) => block.busy())
    if (busy.some((block) => block.isHeldUp?.())) return true
    const isAtWork = this.operations.size > 0 || busy.some((block) => block.isAtWork?.() ?? true)
    return !isAtWork && this.openWindows() > 1
  }

  blockReason(): UpdateBlockReason | undefined {
    const block = this.blocks.find(({ busy }) => busy())
    if (block) return block.reason
    if (this.openWindows() > 1) return 'platform-window'
    return this.operations.size > 0 ? 'native-work' : undefined
  }
}
