import { useNavigate } from 'react-router'
import { Button } from '../../../ui/controls/Button.tsx'
import { PickList, ToggleAll, type PickOption } from '../../../ui/lists/PickList.tsx'

interface CombineWordPickerProps {
  title: string
  noMatch?: string
  /** The page on which these words are kept. */
  warehouse?: string
  options: readonly PickOption[]
  selected: readonly string[]
  onChange: (ids: string[]) => void
}

export function CombineWordPicker(props: CombineWordPickerProps) {
  const { title, noMatch = `没有匹配的${title}`, warehouse, options, ...choice } = props
  const navigate = useNavigate()
  return (
    <section className="min-w-0" aria-label={title}>
      <div className="mb-2 flex min-h-7 items-center gap-1">
        <b className="mr-auto">{title}</b>
        {options.length > 0 && <ToggleAll group={options.map(({ id }) => id)} {...choice} />}
        {warehouse && (
          <Button small kind="quiet" onClick={() => void navigate(warehouse)}>
            管理仓库
          </Button>
        )}
      </div>
      <PickList
        {...choice}
        options={options}
        texts={{ search: `搜索${title}`, noMatch, pager: `${title}分页`, unit: '个' }}
      />
    </section>
  )
}
