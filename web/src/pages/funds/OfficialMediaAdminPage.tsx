import { useState } from 'react'
import { Tab, Tabs } from '../../ui/controls/Tabs.tsx'
import { PageHeader } from '../../ui/layout/PageHeader.tsx'
import { MediaResourceTab } from './catalogue/MediaResourceTab.tsx'
import { MediaOrderList } from './orders/MediaOrderList.tsx'

export function OfficialMediaAdminPage() {
  const [tab, setTab] = useState<'resources' | 'orders'>('resources')
  return (
    <>
      <PageHeader
        title="媒体资源与履约"
        description="维护真实媒体目录，人工审核稿件与登记发布结果"
      />
      <Tabs label="媒体管理">
        <Tab selected={tab === 'resources'} onClick={() => setTab('resources')}>
          媒体资源
        </Tab>
        <Tab selected={tab === 'orders'} onClick={() => setTab('orders')}>
          人工履约
        </Tab>
      </Tabs>
      {tab === 'resources' ? <MediaResourceTab /> : <MediaOrderList admin />}
    </>
  )
}
