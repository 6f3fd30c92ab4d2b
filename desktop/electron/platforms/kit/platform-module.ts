import type { PlatformKey } from '#bridge/platforms.ts'
import type { ArticleEditor } from '../../accounts/checks/qualification-probe.ts'
import type { PublishingAdapter } from '../../publishing/adapter-contract.ts'
import type { PlatformCheckpoints } from '../../publishing/checkpoints/receipt-checkpoints.ts'
import type { ClaimReader } from '../../publishing/manager/manager-contract.ts'
import type { ResultSource } from '../../publishing/results/result-source.ts'
import type { AdapterOptions } from './adapter-content.ts'

/** All that the rest of the host gets of one platform's folder. `frame/platforms.ts` lists them. */
export interface PlatformModule {
  platformKey: PlatformKey
  createAdapter: (options: AdapterOptions) => PublishingAdapter<{ title: string }>
  /** The built-in page function, which a signed pack may replace. */
  commandFunction: string
  /** They see the claims of all platforms, since no other may carry their members. */
  claimReaders?: readonly ClaimReader[]
  checkpoints?: PlatformCheckpoints
  recheck: ResultSource
  /** Where it shows whether an account may publish, on platforms that don't admit all at once. */
  qualificationEditor?: ArticleEditor
}
