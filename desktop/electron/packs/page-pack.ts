/** What a signed manifest says about the scripts of one platform or engine. */
export type PackItem = {
  platformKey: string
  /** The version of the agreement between host and scripts that the pack was written for. */
  contract: number
  /** Rises with every new pack; the host never goes back. */
  sequence: number
} & (
  | { sha256: string; bytes: number; useBuiltin?: undefined }
  /** Earlier packs are withdrawn: the built-in scripts hold again. */
  | { useBuiltin: true; sha256?: undefined; bytes?: undefined }
)

export interface PackManifest {
  packs: readonly PackItem[]
}

/** Names exactly the scripts that a task was given, so that it finds them again after a restart. */
export type PackBinding = {
  platformKey: string
  contract: number
  sequence: number
} & ({ source: 'builtin' } | { source: 'pack'; sha256: string; proof: string })

/** Names exactly the bytes that a task runs, without holding them. */
export function packBinding(scripts: PackBinding): PackBinding {
  const { platformKey, contract, sequence } = scripts
  if (scripts.source === 'builtin') return { platformKey, contract, source: 'builtin', sequence }
  const { sha256, proof } = scripts
  return { platformKey, contract, source: 'pack', sequence, sha256, proof }
}

/** Scripts with the binding that names them. */
export type PageScripts<Contents> = Readonly<PackBinding & Contents>

/** What makes a store one of publishing or of monitoring scripts. */
export interface PackStorePolicy<Contents extends object> {
  endpoint: 'publishing-packs' | 'monitor-packs'
  /** The current contract of each platform or engine, in the order of health reports. */
  contracts: Readonly<Record<string, number>>
  /** Whether a task that was bound under this contract may still run its pack. */
  acceptsBoundContract: (platformKey: string, contract: number) => boolean
  /** Checks form and signature; throws for anything that isn't the vendor's word. */
  verifyManifest: (
    envelope: unknown,
    keys: Readonly<Record<string, string>>,
  ) => { manifest: PackManifest }
  /** Throws unless the bytes are a valid pack for the item. */
  validatePack: (bytes: Buffer, item: PackItem) => unknown
  readPackContents: (bytes: Buffer, item: PackItem) => Contents
  builtin: (platformKey: string, sequence?: number) => PageScripts<Contents>
  /** The binding alone, without the scripts. */
  binding: (scripts: PackBinding) => PackBinding
}

export interface PackStoreHealth {
  enabled: boolean
  blocked: boolean
  lastRefreshAt?: string
  lastRefreshStatus?: 'ok' | 'cache-blocked' | 'no-manifest' | 'failed'
  packs: PackHealth[]
}

export interface PackHealth {
  platformKey: string
  contract: number
  source: 'pack' | 'builtin'
  sequence: number
  sha256?: string
  createdAt?: string
}
