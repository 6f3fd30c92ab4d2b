import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { AccountListScreen } from './AccountListScreen.tsx'
import { BindScreen } from './BindScreen.tsx'
import { PlatformChoiceScreen } from './PlatformChoiceScreen.tsx'
import { useAccountsPage } from './use-accounts-page.ts'

/** The accounts on content platforms whose logins this computer keeps. */
export function PlatformAccountsPage() {
  const page = useAccountsPage()
  const { screen } = page
  return (
    <>
      <InlineMessage {...page.auth.feedback} />
      {page.question}
      {screen.view === 'list' && <AccountListScreen page={page} />}
      {screen.view === 'add' && <PlatformChoiceScreen page={page} />}
      {screen.view === 'bind' && <BindScreen page={page} platformKey={screen.platformKey} />}
    </>
  )
}
