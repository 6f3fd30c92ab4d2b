export interface WalletDisplayProps {
  /** Small rows, as in the sidebar. */
  compact?: boolean
  /** One icon per balance, as in the collapsed sidebar. */
  iconOnly?: boolean
  showCredit?: boolean
}

/** The balances of the signed-in owner. */
export function WalletDisplay(_props: WalletDisplayProps) {
  return null
}
