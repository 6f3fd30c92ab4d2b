import type { RecheckStateResult, RuntimeStateResult } from '../observer-contract.ts'
import type { ObservedPage } from './observed-page.ts'

/** A recheck's answer before it is given its versions. */
export type ListAnswer = Omit<RecheckStateResult, 'recheckVersion' | 'neteaseRecheckVersion'>

/** How a platform's list departs from the rows that the observer reads anywhere. */
export interface RowRules {
  /** The list keeps editors that nobody sees. */
  hasHiddenEditors?: boolean
  /** Times come as month and day, too. */
  hasShortDates?: boolean
  /** Holds title and time; the status stands further out. */
  header?: string
  /** The list wears a banner about the account even while the article stands in it. */
  outranksRequirement?: boolean
}

/** What is special about one platform's pages. A member that answers nothing doesn't apply. */
export interface PlatformReader {
  creatorHost?: string
  /** Challenges that stand in the creator host's own document. */
  challengePanels?: string
  isChallengeFrame?(source: URL): boolean
  /** The platform's own pages for signing in and for completing an account. */
  findAccountState?(page: ObservedPage): RuntimeStateResult | undefined
  /** The article's record while a task runs. Without an answer the common rows are read. */
  findRecord?(page: ObservedPage): RuntimeStateResult | undefined
  rowRules?(page: ObservedPage): RowRules | undefined
  /** The article's record afterwards. Without an answer the observer's stands. */
  recheck?(page: ObservedPage, observed: RuntimeStateResult): ListAnswer | undefined
  recheckVersions?: Pick<RecheckStateResult, 'neteaseRecheckVersion'>
}
