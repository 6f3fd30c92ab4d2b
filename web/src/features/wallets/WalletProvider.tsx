import { createContext, useContext, useEffect, useMemo, useState, type ReactNode } from 'react'
import { Navigate, useLocation } from 'react-router'
import { ConsoleApi } from '../../api/index.ts'
import type { Role } from '../../contracts/accounts/user-record.ts'
import { currentOwner, isCurrentOwner } from '../../session/owner.ts'
import { getSessionUser, onSessionChange, storeSessionUser } from '../../session/session-store.ts'
import type { WalletAsset } from '../../session/wallet-refresh.ts'
import {
  UNREAD_WALLETS,
  WalletReader,
  type WalletState,
  type WalletStates,
} from './wallet-reader.ts'
import type { WalletSnapshot } from './wallet-snapshot.ts'

interface Wallets {
  reader: WalletReader
  snapshot: WalletStates
}

const WalletContext = createContext<Wallets | null>(null)

function useWallets(): Wallets {
  const wallets = useContext(WalletContext)
  if (!wallets) throw new Error('余额展示需要当前账号上下文')
  return wallets
}

/** `reloadIfAged` leaves a balance alone that was read a moment ago. */
export function useWalletAsset(
  asset: WalletAsset,
): WalletState & Record<'reload' | 'reloadIfAged', () => void> {
  const { reader, snapshot } = useWallets()
  return {
    ...snapshot[asset],
    reload: () => void reader.refresh([asset], true),
    reloadIfAged: () => void reader.refresh([asset]),
  }
}

export function hasWallets(role: Role | undefined): boolean {
  return role === 'user' || role === 'agent' || role === 'partner'
}

/**
 * Stands around everything that belongs to one signed-in owner: another owner or role and every
 * reset of the session mount it afresh. Without an owner it leads to the sign-in page.
 */
export function WalletProvider({ children }: { children: ReactNode }) {
  const [owner, setOwner] = useState(ownerKey)
  const [resets, setResets] = useState(0)

  useEffect(
    () =>
      onSessionChange((why) => {
        if (why === 'reset') setResets((count) => count + 1)
        setOwner(ownerKey())
      }),
    [],
  )

  if (!owner) return <Navigate to="/login" replace />
  return <OwnerWallets key={`${resets} ${owner}`}>{children}</OwnerWallets>
}

function ownerKey(): string | undefined {
  const { userId, token } = currentOwner()
  return userId && token ? JSON.stringify([userId, token, getSessionUser()?.role]) : undefined
}

function OwnerWallets({ children }: { children: ReactNode }) {
  const { pathname } = useLocation()
  const [snapshot, setSnapshot] = useState(UNREAD_WALLETS)
  const [reader] = useState(
    () =>
      new WalletReader({
        owner: currentOwner(),
        load: ConsoleApi.accountFundsBalance,
        onChange: setSnapshot,
        onAccepted: keepBalance,
      }),
  )
  const active = hasWallets(getSessionUser()?.role)

  useEffect(() => (active ? keepFresh(reader) : undefined), [active, reader])
  useEffect(() => {
    if (active) void reader.refresh()
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- every page shows fresh balances
  }, [active, reader, pathname])

  const wallets = useMemo(() => ({ reader, snapshot }), [reader, snapshot])
  return <WalletContext value={wallets}>{children}</WalletContext>
}

/** Reads the balances again whenever they may have changed. Returns the function that stops it. */
function keepFresh(reader: WalletReader): () => void {
  const listening = new AbortController()
  const { signal } = listening
  const refresh = () => void reader.refresh()

  reader.resume()
  window.addEventListener('focus', refresh, { signal })
  document.addEventListener('visibilitychange', () => document.hidden || refresh(), { signal })
  window.addEventListener(
    'vyr-wallet-refresh',
    ({ detail: { owner, assets } }) => {
      if (isCurrentOwner(owner)) void reader.refresh(assets, true)
    },
    { signal },
  )
  window.addEventListener(
    'storage',
    ({ key }) => {
      // Another tab may have read or moved money.
      if (key === 'vyr_user') void reader.refresh(undefined, true)
    },
    { signal },
  )
  const stopListening = onSessionChange((why) => {
    if (why === 'reset') reader.dispose()
  })
  return () => {
    listening.abort()
    stopListening()
    reader.pause()
  }
}

/** Pages that show the signed-in user show the same balances as the wallets. */
function keepBalance({ userId, asset, balance }: WalletSnapshot): void {
  const user = getSessionUser()
  const member = asset === 'credit' ? 'creditBalance' : 'mediaBalance'
  if (user?.id === userId && user[member] !== balance) {
    storeSessionUser({ ...user, [member]: balance })
  }
}
