import { WalletProvider } from '../../features/wallets/WalletProvider.tsx'
import { WorkspaceLayout } from './WorkspaceLayout.tsx'

/** All that stands around a signed-in page. It is loaded apart: the sign-in page needs none of it. */
export function WorkspaceRoute() {
  return (
    <WalletProvider>
      <WorkspaceLayout />
    </WalletProvider>
  )
}
