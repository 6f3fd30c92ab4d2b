import { useState, type ComponentProps } from 'react'
import type { MonitoredDevice } from '../../../contracts/accounts/client-monitoring.ts'
import { labelOf } from '../../../domain/text/labels.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Select } from '../../../ui/controls/Field.tsx'
import { Options } from '../../../ui/controls/Options.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { useFilteredPaging } from '../../../ui/lists/use-filtered-paging.ts'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { DEVICE_PRESENCE_LABELS, DeviceCard } from './DeviceCard.tsx'

const PRESENCE_FILTERS = { ...DEVICE_PRESENCE_LABELS, unknown: '状态未知' }

export function DeviceList(card: Omit<ComponentProps<typeof DeviceCard>, 'device'>) {
  const { devices } = card.reply
  const [state, setState] = useState('')
  const { items, search, pager } = useFilteredPaging(
    devices.filter(({ presence }) => state === '' || presence.state === state),
    searchedTexts,
    state,
  )
  if (devices.length === 0) return <EmptyState icon="monitor" text="客户端登录后自动登记设备。" />

  const clearFilters = () => {
    search.onChange('')
    setState('')
  }
  return (
    <>
      <div className="vyr-actions border-t border-line px-5 py-3">
        <SearchBox placeholder="搜索设备名称、版本或 IP" ariaLabel="搜索监控设备" {...search} />
        <Select
          className="w-auto"
          aria-label="设备在线状态筛选"
          value={state}
          onChange={(event) => setState(event.target.value)}
        >
          <option value="">全部状态</option>
          <Options of={PRESENCE_FILTERS} />
        </Select>
        {(search.value || state) && (
          <Button kind="quiet" onClick={clearFilters}>
            清空筛选
          </Button>
        )}
      </div>
      {items.length === 0 && <EmptyState icon="monitor" text="没有匹配的监控设备。" />}
      {items.map((device) => (
        <DeviceCard key={device.id} device={device} {...card} />
      ))}
      <PagerBar label="客户端监控设备分页" unit="台设备" {...pager} />
    </>
  )
}

function searchedTexts({ name, presence, runtime, control, requestInfo }: MonitoredDevice) {
  return [
    name,
    labelOf(DEVICE_PRESENCE_LABELS, presence.state),
    runtime?.clientInfo.appVersion,
    runtime?.clientInfo.buildRevision,
    control.remoteAddress,
    requestInfo?.remoteAddress,
  ]
}
