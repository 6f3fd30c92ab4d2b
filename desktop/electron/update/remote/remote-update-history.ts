import { isRevision, isUuid4 } from '#bridge/identifiers.ts'
import { isRecord, oneOf } from '#bridge/shapes.ts'
import type { DownloadRecord } from '#bridge/update-channel.ts'
import { KeyedChain } from '../../core/keyed-chain.ts'
import { validDownloadRecord } from '../installer/download-log.ts'
import type { UpdateFolder } from '../update-folder.ts'

const FILE = 'remote-update.json'
const LIMITS = { bytes: 64 * 1024, rows: 32 }

const MODES = ['idle', 'force'] as const
/** Waits until nothing blocks the update, or doesn't. */
export type RemoteUpdateMode = (typeof MODES)[number]

const STATUSES = [
  'accepted',
  'checking',
  'verifying-cache',
  'downloading',
  'verifying-download',
  'ready',
  'waiting',
  'stopping',
  'installing',
  'installed',
  'current',
  'failed',
  'interrupted',
] as const
export type RemoteUpdateStatus = (typeof STATUSES)[number]

const isFinal = oneOf(['installed', 'current', 'failed', 'interrupted'])

/** What became of one order of the service. */
export interface RemoteUpdateReceipt {
  commandId: string
  /** The user in whose window the order arrived. */
  ownerId: string
  mode: RemoteUpdateMode
  status: RemoteUpdateStatus
  updatedAt: string
  /** The revision of the release that is being installed. */
  targetRevision?: string
  /** A copy of the attempt to get its installer. */
  download?: DownloadRecord
}

/** The receipts of the latest orders, kept over restarts. The newest is the last. */
export class RemoteUpdateHistory {
  receipts: readonly RemoteUpdateReceipt[] = []

  private readonly folder: UpdateFolder
  private readonly saves = new KeyedChain()

  constructor(folder: UpdateFolder) {
    this.folder = folder
  }

  /**
   * Reads the receipts of earlier runs and settles those that were left open: the client that runs now
   * shows whether an installation succeeded.
   */
  async restore(
    installedRevision: string,
    downloads: readonly DownloadRecord[],
    now: () => string,
  ): Promise<void> {
    this.receipts = await this.folder.readList(FILE, LIMITS, isReceipt)
    if (this.receipts.length === 0) return
    for (const receipt of this.receipts) {
      const latest = downloads.findLast(({ commandId }) => commandId === receipt.commandId)
      if (latest && latest.updatedAt >= (receipt.download?.updatedAt ?? '')) {
        receipt.download = { ...latest }
      }
      if (isFinal(receipt.status)) continue
      const installed =
        receipt.status === 'installing' && receipt.targetRevision === installedRevision
      receipt.status = installed ? 'installed' : 'interrupted'
      receipt.updatedAt = now()
    }
    await this.save()
  }

  find(commandId: string): RemoteUpdateReceipt | undefined {
    return this.receipts.find((receipt) => receipt.commandId === commandId)
  }

  add(receipt: RemoteUpdateReceipt): void {
    this.receipts = [...this.receipts, receipt].slice(-LIMITS.rows)
  }

  /** Writes the receipts as they are now, after every earlier save. */
  save(): Promise<void> {
    const receipts = this.receipts.map((receipt) => ({ ...receipt }))
    return this.saves.run(FILE, () => this.folder.writeList(FILE, receipts))
  }
}

const isMode = oneOf(MODES)
const isStatus = oneOf(STATUSES)

function isReceipt(value: unknown): value is RemoteUpdateReceipt {
  if (!isRecord(value)) return false
  const { updatedAt, targetRevision, download } = value
  return (
    isUuid4(value.commandId) &&
    isUuid4(value.ownerId) &&
    isMode(value.mode) &&
    isStatus(value.status) &&
    typeof updatedAt === 'string' &&
    Number.isFinite(Date.parse(updatedAt)) &&
    (targetRevision === undefined || isRevision(targetRevision)) &&
    (download === undefined || validDownloadRecord(download))
  )
}
