import type { BridgeReply } from '../../bridge/channel.ts'
import type { VyrDesktop } from '../../bridge/vyr-desktop.ts'

/** The facets of the bridge whose calls begin with the console's token. */
export type Facet = 'auth' | 'publishing' | 'monitor' | 'monitorTraining'

export type FacetAction<F extends Facet> = keyof VyrDesktop[F] & string

/** What a call takes after the token. */
export type FacetArguments<F extends Facet, A extends FacetAction<F>> = VyrDesktop[F][A] extends (
  token: string,
  ...rest: infer Rest
) => unknown
  ? Rest
  : never

export type Answer<F extends Facet, A extends FacetAction<F>> = VyrDesktop[F][A] extends (
  ...values: never[]
) => Promise<BridgeReply<infer Data>>
  ? Data
  : never
