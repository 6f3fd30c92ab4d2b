import { useState } from 'react'
import { Link, useSearchParams } from 'react-router'
import { ConsoleApi } from '../../api/index.ts'
import { asText } from '../../contracts/lenient.ts'
import { asObject } from '../../contracts/readers.ts'
import { useAction } from '../../ui/hooks/use-action.ts'
import { useTickedResource } from '../../ui/hooks/use-ticked-resource.ts'
import { PageHeader } from '../../ui/layout/PageHeader.tsx'
import { InlineMessage } from '../../ui/status/InlineMessage.tsx'
import { Note } from '../../ui/status/Note.tsx'
import { CapacityBar } from './shell/CapacityBar.tsx'
import { FilingForm } from './shell/FilingForm.tsx'
import type { SaveRunner } from './shell/panel.ts'
import { StatusCard } from './shell/StatusCard.tsx'
import { TabNavigation } from './shell/TabNavigation.tsx'
import { readCapacity, readStatus } from './shell/website-status.ts'
import { findTab } from './shell/website-tabs.ts'
import { WebsitePanel } from './WebsitePanel.tsx'
import './website.css'

export function WebsitePage() {
  const [query] = useSearchParams()
  const tab = findTab(query.get('tab'))
  const [tick, setTick] = useState(0)
  const [typedFiling, setTypedFiling] = useState<string>()
  const onChanged = () => setTick((last) => last + 1)
  const action = useAction([{ reload: onChanged }])
  const status = useTickedResource('ws-status', tick, () =>
    ConsoleApi.websiteStatus().then(readStatus),
  )
  const capacity = useTickedResource('ws-capacity', tick, () =>
    ConsoleApi.websiteCapacity().then(readCapacity),
  )
  const filing = useTickedResource('ws-filing', tick, async () =>
    asText(asObject(await ConsoleApi.getFiling()).filingNumber),
  )

  const onSaved: SaveRunner = async (write) => {
    let saved = false
    await action.run('操作失败', async (step) => {
      await step(write)
      saved = true
      onChanged()
      return '已保存'
    })
    return saved
  }

  const loadError = status.error
    ? `${status.error}（读取官网状态前，部分设置不能修改）`
    : capacity.error || filing.error
  const quota = capacity.error ? undefined : capacity.data
  return (
    <div className="grid grid-cols-1 gap-4" data-website-page>
      <PageHeader
        title="AI官网"
        description="一站式编排官网模板配色、品牌多媒体内容与搜索收录"
        actions={quota && quota.maxBytes > 0 && <CapacityBar capacity={quota} />}
      />
      <StatusCard status={status} isDesignTab={tab?.key === 'design'} />
      <TabNavigation activeKey={tab?.key} />
      <InlineMessage {...action.message} onDismiss={action.dismiss} />
      <InlineMessage ok={false} text={loadError} onReadAgain={onChanged} />
      {tab?.group === 'content' && <ContentNote />}
      <WebsitePanel
        tabKey={tab?.key ?? ''}
        tick={tick}
        busy={action.busy}
        status={status.data}
        disabled={action.busy || status.unavailable || !status.data?.allowGenerate}
        filingForm={
          <FilingForm
            value={typedFiling ?? filing.data ?? ''}
            disabled={action.busy || filing.unavailable}
            onChange={setTypedFiling}
            onSaved={onSaved}
          />
        }
        onSaved={onSaved}
        onChanged={onChanged}
      />
    </div>
  )
}

function ContentNote() {
  return (
    <Note>
      <div className="flex flex-wrap gap-x-4">
        本模块保存后同时用于 AI
        官网与基础官网，普通内容更新免费；展示页面与上下顺序可在设计工作台中编排。
        <Link to="/website?tab=design">调整展示位置与顺序 →</Link>
        <Link to="/website/preview">前往统一预览发布 →</Link>
      </div>
    </Note>
  )
}
