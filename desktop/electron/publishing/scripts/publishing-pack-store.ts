/*
 * Fits the shared store of signed packs to publishing. The policy supplies the endpoint, the
 * contracts, the checks on manifests and packs, and the built-in scripts; the class adds only the
 * default keys and leaves the rest to its base.
 */
import type { PlatformKey } from '#bridge/platforms.ts'
import { PUBLISHING_PACK_KEYS } from '../../core/settings/public-keys.ts'
import type { PackStorePolicy } from '../../packs/page-pack.ts'
import {
  SignedPagePackStore,
  type SignedPagePackStoreOptions,
} from '../../packs/signed-page-pack-store.ts'
import {
  acceptsBoundPageContract,
  builtinPageScripts,
  pageScriptBinding,
  PUBLISHING_PAGE_CONTRACTS,
  type PublishingPackContents,
} from './page-scripts.ts'
import { readPackContents, validatePack, verifyManifest } from './publishing-pack-contract.ts'

/**
 * New packs are measured by `contracts`, bound tasks by the wider acceptsBoundContract: Sohu
 * adopts 4, while a task bound under 3 may go on.
 */
const POLICY: PackStorePolicy<PublishingPackContents> = {
  endpoint: 'publishing-packs',
  contracts: PUBLISHING_PAGE_CONTRACTS,
  acceptsBoundContract: acceptsBoundPageContract,
  verifyManifest,
  validatePack,
  readPackContents,
  // The store asks only for the platforms of `contracts`.
  builtin: (platformKey, sequence) => builtinPageScripts(platformKey as PlatformKey, sequence),
  binding: pageScriptBinding,
}

type StoreOptions = SignedPagePackStoreOptions<PublishingPackContents>

/**
 * Leaves out `policy`, so a caller can bring other keys but no other checks.
 */
export type PublishingPackStoreOptions = Pick<
  StoreOptions,
  'root' | 'apiBase' | 'getSession' | 'fetch'
> &
  Partial<Pick<StoreOptions, 'keys'>>

/** The page scripts with which the vendor follows the platforms' editors between two releases. */
export class PublishingPackStore extends SignedPagePackStore<PublishingPackContents> {
  constructor({ keys = PUBLISHING_PACK_KEYS, ...options }: PublishingPackStoreOptions) {
    super({ ...options, keys, policy: POLICY })
  }
}
