import { WalletProvider } from '../../features/wallets/WalletProvider.tsx'
import { RequireSession } from '../routing/RequireSession.tsx'
import { WorkspaceLayout } from './WorkspaceLayout.tsx'

/**
 * All that stands around a signed-in page. It is loaded apart: the sign-in page needs none of it.
 * Another window can change the account, which mounts what the wallets hold afresh. That account may
 * not be allowed to open this page, so it is asked for once more in there.
 */
export function WorkspaceRoute() {
  return (
    <WalletProvider>
      <RequireSession>
        <WorkspaceLayout />
      </RequireSession>
    </WalletProvider>
  )
}
