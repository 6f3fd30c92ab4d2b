import { useState, useSyncExternalStore } from 'react'
import { Navigate, useSearchParams } from 'react-router'
import type { Role } from '../../contracts/accounts/user-record.ts'
import { AccountInfoPanel } from '../../features/account/AccountInfoPanel.tsx'
import { usePlatformBrand } from '../../features/platform-brand/platform-brand-store.ts'
import { DesktopDownloadLinks } from '../../features/updates/DesktopDownloadLinks.tsx'
import { getSessionUser, onSessionChange } from '../../session/session-store.ts'
import { Tab, Tabs } from '../../ui/controls/Tabs.tsx'
import { useSessionIdentity } from '../../ui/hooks/session-identity.ts'
import { Card } from '../../ui/layout/Card.tsx'
import { PageHeader } from '../../ui/layout/PageHeader.tsx'
import { CreditCostSettingsTab } from './channel/CreditCostSettingsTab.tsx'
import { DesktopUpdatePolicyTab } from './channel/DesktopUpdatePolicyTab.tsx'
import { ModelSettingsTab } from './channel/ModelSettingsTab.tsx'
import { PlatformBrandTab } from './channel/PlatformBrandTab.tsx'
import { DeveloperKeyPanel } from './keys/DeveloperKeyPanel.tsx'
import {
  pickSettingsTab,
  settingsHeading,
  settingsTabsForRole,
  type SettingsTabKey,
} from './settings-tabs.ts'
import { ObjectStorageTab } from './storage/ObjectStorageTab.tsx'

const hasOwnModel = () => getSessionUser()?.independentModel === true

/** Each role's settings. No tab keeps anything of another account, or of a right that has changed. */
export function SettingsPage() {
  const identity = useSessionIdentity()
  const independentModel = useSyncExternalStore(onSessionChange, hasOwnModel)
  const role = getSessionUser()?.role ?? 'client'
  return (
    <SettingsPageContent
      key={`${identity} ${independentModel}`}
      role={role}
      independentModel={independentModel}
    />
  )
}

function SettingsPageContent({
  role,
  independentModel,
}: {
  role: Role
  independentModel: boolean
}) {
  const { brandMark } = usePlatformBrand()
  const asked = useSearchParams()[0].get('tab') ?? ''
  // The address selects when it changes, and never undoes a click.
  const [choice, setChoice] = useState({ asked, selected: asked })
  if (choice.asked !== asked) setChoice({ asked, selected: asked || choice.selected })

  // Old links lead here for what has become a page of its own.
  if (role === 'user' && asked === 'brand') return <Navigate to="/brand-profile" replace />

  const heading = settingsHeading(role, brandMark)
  const tabs = settingsTabsForRole(role, independentModel)
  const shown = pickSettingsTab(tabs, choice.selected)
  return (
    <>
      <PageHeader {...heading} />
      <Tabs label={heading.title}>
        {tabs.map(({ key, label }) => (
          <Tab
            key={key}
            selected={key === shown}
            onClick={() => setChoice({ asked, selected: key })}
          >
            {label}
          </Tab>
        ))}
      </Tabs>
      <TabContent tab={shown} role={role} brandMark={brandMark} />
    </>
  )
}

function TabContent({
  tab,
  role,
  brandMark,
}: {
  tab: SettingsTabKey
  role: Role
  brandMark: string
}) {
  switch (tab) {
    case 'llm':
      return <ModelSettingsTab role={role} />
    case 'oss':
      return <ObjectStorageTab />
    case 'credits':
      return <CreditCostSettingsTab role={role} />
    case 'platform-brand':
      return <PlatformBrandTab />
    case 'desktop-update':
      return <DesktopUpdatePolicyTab />
    case 'account':
      return <AccountInfoPanel />
    case 'desktop':
      return (
        <Card
          padded
          className="max-w-190"
          title="桌面端下载"
          description="安装桌面客户端后，可执行文章多平台托管发布、AI 引擎登录与诊断监控任务"
        >
          <DesktopDownloadLinks />
        </Card>
      )
    case 'dev-docs':
      return (
        <>
          <DeveloperKeyPanel kind="article" brandMark={brandMark} />
          <DeveloperKeyPanel kind="monitor" brandMark={brandMark} />
        </>
      )
  }
}
