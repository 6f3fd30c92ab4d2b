import { ConsoleApi } from '../../../api/index.ts'
import { OfficialMediaApi } from '../../../api/official-media.ts'
import { parseLedgerPage, parseMediaLedgerPage } from '../../../contracts/funds/ledger.ts'
import { currentOwner } from '../../../session/owner.ts'
import type { WalletAsset } from '../../../session/wallet-refresh.ts'
import { useServerPaging } from '../../../ui/lists/use-server-paging.ts'

const LEDGERS = {
  credit: {
    read: ConsoleApi.creditsTransactions,
    parse: parseLedgerPage,
    failure: '算力明细加载失败，请重试',
  },
  media: {
    read: OfficialMediaApi.history,
    parse: parseMediaLedgerPage,
    failure: '加载失败，请重试',
  },
}

/** The ledger of a managed account; without one, that of whoever is signed in. */
export function useLedger(asset: WalletAsset, targetId?: string) {
  const { read, parse, failure } = LEDGERS[asset]
  return useServerPaging(
    JSON.stringify([asset, targetId]),
    async (paging, signal) => {
      const userId = targetId ?? currentOwner().userId
      return parse(await read({ ...paging, userId: targetId }, signal), { ...paging, userId })
    },
    { failure },
  )
}

export type Ledger = ReturnType<typeof useLedger>
