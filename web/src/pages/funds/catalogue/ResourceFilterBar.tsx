import { MEDIA_CATEGORIES } from '../../../contracts/official-media/labels.ts'
import { Input, Select } from '../../../ui/controls/Field.tsx'
import { Options } from '../../../ui/controls/Options.tsx'
import { SearchBox } from '../../../ui/controls/SearchBox.tsx'
import { textFields } from '../../../ui/controls/text-fields.ts'

export const NO_FILTERS = { keyword: '', area: '', enabled: '', tier: '', category: '' }
export type ResourceFilters = typeof NO_FILTERS

const VERIFICATION_TIER_OPTIONS = {
  official: '真官媒',
  portal: '正规门户',
  subaccount: '入驻自媒体号',
  general: '未核验网媒',
  risk: '异常/站群特征',
}

interface ResourceFilterBarProps {
  filters: ResourceFilters
  onChange: (filters: ResourceFilters) => void
}

export function ResourceFilterBar({ filters, onChange }: ResourceFilterBarProps) {
  const field = textFields(filters, onChange)
  return (
    <>
      <SearchBox
        className="w-72"
        maxLength={200}
        placeholder="搜索媒体名称、平台、地区或说明"
        value={filters.keyword}
        onChange={(keyword) => onChange({ ...filters, keyword })}
      />
      <Select aria-label="分类" {...field('category')}>
        <Options of={{ '': '全部分类', ...MEDIA_CATEGORIES }} />
      </Select>
      <Select aria-label="信源核验" {...field('tier')}>
        <Options of={{ '': '全部信源', ...VERIFICATION_TIER_OPTIONS }} />
      </Select>
      <Input
        className="w-36"
        aria-label="按地区筛选"
        placeholder="地区，例如 河南"
        {...field('area')}
      />
      <Select aria-label="启用状态" {...field('enabled')}>
        <option value="">全部状态</option>
        <option value="1">启用</option>
        <option value="0">停用</option>
      </Select>
    </>
  )
}
