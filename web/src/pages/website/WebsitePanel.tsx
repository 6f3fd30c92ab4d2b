import type { ReactNode } from 'react'
import { WebsiteBannersPanel } from './content/WebsiteBannersPanel.tsx'
import { WebsiteGalleryPanel } from './content/WebsiteGalleryPanel.tsx'
import { WebsiteLinksPanel } from './content/WebsiteLinksPanel.tsx'
import { WebsiteDesignWorkspace } from './design/WebsiteDesignWorkspace.tsx'
import { CompanyProfilePanel } from './profile/CompanyProfilePanel.tsx'
import { WebsiteAnalyticsPanel } from './analytics/WebsiteAnalyticsPanel.tsx'
import { WebsiteDomainPanel } from './domains/WebsiteDomainPanel.tsx'
import { WebsiteProductsPanel } from './products/WebsiteProductsPanel.tsx'
import { WebsitePromotionPanel } from './promotion/WebsitePromotionPanel.tsx'
import { WebsiteTasksTab } from './tasks/WebsiteTasksTab.tsx'
import { WebsiteVideosPanel } from './videos/WebsiteVideosPanel.tsx'
import type { PanelProps } from './shell/panel.ts'
import { isPublished, type WebsiteStatus } from './shell/website-status.ts'

interface WebsitePanelProps extends PanelProps {
  tabKey: string
  status: WebsiteStatus | undefined
  /** A write is running, the status is unknown, or it forbids writing. */
  disabled: boolean
  filingForm: ReactNode
  /** Advances `tick`, for panels that report their outcomes themselves. */
  onChanged: () => void
}

/** The panel of the open tab. */
export function WebsitePanel(props: WebsitePanelProps) {
  const { tabKey, tick, busy, status, filingForm, onSaved, disabled, onChanged } = props
  const panel = { tick, busy, onSaved }
  switch (tabKey) {
    case 'status':
      return (
        <WebsiteDomainPanel
          {...panel}
          currentDomain={status?.domain ?? ''}
          dnsTarget={status?.dnsTarget ?? ''}
          platformSuffix={status?.platformDomainSuffix ?? ''}
          disabled={disabled}
          onRefresh={onChanged}
        >
          {filingForm}
        </WebsiteDomainPanel>
      )
    case 'design':
      return <WebsiteDesignWorkspace onChanged={onChanged} />
    case 'about':
      return <CompanyProfilePanel tick={tick} disabled={disabled} onChanged={onChanged} />
    case 'banners':
      return <WebsiteBannersPanel {...panel} />
    case 'gallery':
      return <WebsiteGalleryPanel {...panel} />
    case 'links':
      return <WebsiteLinksPanel {...panel} />
    case 'cats':
      return <WebsiteProductsPanel {...panel} />
    case 'videos':
      return <WebsiteVideosPanel {...panel} />
    case 'tasks':
      return <WebsiteTasksTab tick={tick} disabled={disabled} />
    case 'promo':
      return (
        <WebsitePromotionPanel
          tick={tick}
          disabled={disabled}
          generated={status && isPublished(status)}
        />
      )
    case 'analytics':
      return <WebsiteAnalyticsPanel tick={tick} />
    default:
      return null
  }
}
