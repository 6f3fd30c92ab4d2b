import type { Account } from './accounts.ts'
import type { AlbumCategory, AlbumImage } from './families/album.ts'
import type { Assistance } from './families/ai-assist.ts'
import type { DeviceCommand } from './control-channel.ts'
import type { Release, UpdatePolicy } from './families/desktop-updates.ts'
import type { ErrorLog } from './families/error-logs.ts'
import type { OperationLog } from './families/operation-logs.ts'
import type { PlatformAccount } from './families/platform-accounts.ts'
import type { PlatformBrand } from './families/platform-brand.ts'
import type { PackEnvelope, PackEndpoint } from './families/script-packs.ts'
import type { Upload } from './families/uploads.ts'
import type { Wallet } from './money.ts'
import type { Device, Session } from './sessions.ts'
import { TestSigner } from './test-signer.ts'

/**
 * Everything that the service remembers, in memory: one line for each kind of record, which the
 * family that serves it declares. Maps are keyed by the record's id unless the line says otherwise.
 */
export class Store {
  /** The service's time. Tests set it; nothing here asks the computer's clock. */
  readonly now: () => Date
  /** Signs releases and script packs. */
  readonly signer = new TestSigner()

  readonly accounts = new Map<string, Account>()
  readonly devices = new Map<string, Device>()
  /** By token. */
  readonly sessions = new Map<string, Session>()
  /** By `walletKey`. */
  readonly wallets = new Map<string, Wallet>()
  /** By the agent whose brand it is. */
  readonly platformBrands = new Map<string, PlatformBrand>()

  readonly albumCategories = new Map<string, AlbumCategory>()
  readonly albumImages = new Map<string, AlbumImage>()
  readonly platformAccounts = new Map<string, PlatformAccount>()
  /** By file name, as in `/uploads/NAME`. */
  readonly uploads = new Map<string, Upload>()

  readonly deviceCommands = new Map<string, DeviceCommand>()
  readonly errorLogs = new Map<string, ErrorLog>()
  /** Oldest first. */
  readonly operationLogs: OperationLog[] = []

  updatePolicy: UpdatePolicy = { enabled: false, title: 'VYR 客户端更新', notes: '', version: 1 }
  /** By release channel. */
  readonly releases = new Map<string, Release>()
  /** Installers, by file name. */
  readonly downloads = new Map<string, Uint8Array<ArrayBuffer>>()
  readonly packManifests = new Map<PackEndpoint, PackEnvelope>()
  /** Script packs, by their SHA-256. */
  readonly packs = new Map<string, Uint8Array<ArrayBuffer>>()
  readonly assistance: Assistance = {
    policy: { enabled: true, disabledTargets: [], probeEnabled: true, probeDisabledTargets: [] },
    calls: [],
    decide: () => ({ verdict: 'uncertain' }),
  }

  constructor(clock: () => number = Date.now) {
    this.now = () => new Date(clock())
  }
}
