import { Fragment } from 'react'
import { Link } from 'react-router'
import { Icon } from '../../../ui/Icon.tsx'
import { bringIntoView } from '../../../ui/focus/bring-into-view.ts'
import { tabLink, WEBSITE_TABS } from './website-tabs.ts'

export function TabNavigation({ activeKey }: { activeKey: string | undefined }) {
  return (
    <nav className="vyr-tabs vyr-website-tabs" aria-label="官网管理模块">
      {WEBSITE_TABS.map((tab, index) => (
        <Fragment key={tab.key}>
          {index > 0 && WEBSITE_TABS[index - 1]?.group !== tab.group && <hr />}
          <Link
            ref={tab.key === activeKey ? bringIntoView : undefined}
            to={tabLink(tab)}
            aria-current={tab.key === activeKey ? 'page' : undefined}
          >
            <Icon name={tab.icon} size={14} />
            {tab.label}
          </Link>
        </Fragment>
      ))}
    </nav>
  )
}
