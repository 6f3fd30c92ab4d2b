import {
  limitSortOrder,
  PRODUCT_SORT_MAX,
  type ProductKnowledgeItem,
  type WebsiteProduct,
} from '../../../contracts/website/products.ts'
import { safeHref } from '../../../domain/web-address.ts'
import { classNames } from '../../../ui/class-names.ts'
import { Button, IconButton } from '../../../ui/controls/Button.tsx'
import { CheckBox } from '../../../ui/controls/CheckBox.tsx'
import { Input } from '../../../ui/controls/Field.tsx'
import { LimitedNumberInput } from '../../../ui/controls/LimitedNumberInput.tsx'
import { Picture } from '../../../ui/files/Picture.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { ProductKnowledge } from './ProductKnowledge.tsx'

interface ProductCardProps {
  row: WebsiteProduct
  knowledge: readonly ProductKnowledgeItem[]
  staleTitles: readonly string[]
  busy: boolean
  checked: boolean
  onSelect: () => void
  onChange: (change: Partial<WebsiteProduct>) => void
  onRemove: () => void
  onPick: () => void
  onGenerate: () => void
  onSync: () => void
  onUnlock: () => void
}

export function ProductCard(props: ProductCardProps) {
  const { row, knowledge, staleTitles, busy, checked, onChange } = props
  return (
    <li
      data-website-product={row.key}
      className={classNames(staleTitles.length > 0 && 'is-attention', checked && 'is-selected')}
    >
      <span className="flex h-8 items-center">
        <CheckBox
          title="选择产品用于批量设置"
          aria-label="选择产品用于批量设置"
          checked={checked}
          disabled={busy}
          onChange={props.onSelect}
        />
      </span>
      <Cover {...props} />
      <div className="grid min-w-0 flex-1 grid-cols-1 gap-2.5">
        <Heading {...props} />
        <ProductKnowledge
          row={row}
          knowledge={knowledge}
          busy={busy}
          onChange={(knowledgeIds) => onChange({ knowledgeIds })}
          onUnlock={props.onUnlock}
        />
        <BuildActions {...props} />
      </div>
    </li>
  )
}

function Heading({ row, busy, onChange, onRemove }: ProductCardProps) {
  return (
    <fieldset className="flex min-w-0 flex-wrap items-center gap-2" disabled={busy}>
      <span className="soft dense flex-none">产品名称</span>
      <Input
        className="min-w-0 flex-1 basis-64 font-semibold"
        aria-label="产品名称"
        placeholder="例如：家政小程序"
        maxLength={200}
        value={row.name}
        onChange={({ target }) => onChange({ name: target.value })}
      />

      <div className="flex items-center gap-2">
        <span className="soft dense">排序</span>
        <LimitedNumberInput
          className="w-18"
          aria-label="排序"
          title="数字越小，官网产品服务菜单越靠前"
          min={1}
          max={PRODUCT_SORT_MAX + 1}
          value={row.sortOrder + 1}
          onType={(text) =>
            onChange({ sortOrder: limitSortOrder(Math.trunc(Number(text)) - 1 || 0) })
          }
        />
        <Button
          kind="quiet"
          className={row.visible ? undefined : 'bg-inset'}
          icon={row.visible ? 'eye-off' : 'eye'}
          aria-pressed={!row.visible}
          onClick={() => onChange({ visible: !row.visible })}
        >
          {row.visible ? '隐藏' : '显示'}
        </Button>
        <IconButton icon="trash-2" label="删除产品" onClick={onRemove} />
      </div>
    </fieldset>
  )
}

function Cover({ row, busy, onChange, onPick }: ProductCardProps) {
  return (
    <div className="mr-2 grid w-42 flex-none gap-1">
      <Picture
        src={safeHref(row.coverUrl)}
        alt="产品封面"
        className={classNames('aspect-video', !row.visible && 'opacity-50')}
      />
      <p className="muted cap">
        产品封面 · {row.coverUrl ? '已指定相册图片' : '未指定，官网将沿用自动选图'}
      </p>
      <div className="flex justify-between">
        <Button small disabled={busy} onClick={onPick}>
          从相册选择
        </Button>
        {row.coverImageId && (
          <Button
            small
            kind="quiet"
            disabled={busy}
            onClick={() => onChange({ coverImageId: '', coverUrl: '' })}
          >
            清除封面
          </Button>
        )}
      </div>
    </div>
  )
}

function BuildActions({ row, staleTitles, busy, onGenerate, onSync }: ProductCardProps) {
  const more = staleTitles.length > 2 ? ` 等 ${staleTitles.length} 条` : ''
  return (
    <div className="vyr-actions">
      <Button
        small
        soft
        kind={row.generated ? 'secondary' : 'primary'}
        icon="sparkles"
        title="把勾选的知识条目排版为该产品页面并保存；当前不调用模型"
        disabled={busy || row.generated}
        onClick={onGenerate}
      >
        {row.generated ? '已生成，请先更改' : 'AI生成并保存'}
      </Button>
      {row.generated && <Chip tone="success">已生成</Chip>}
      {staleTitles.length > 0 && (
        <>
          <Chip tone="warning" className="max-w-full">
            <span className="truncate">{`关联知识已更新：${staleTitles.slice(0, 2).join('、')}${more}`}</span>
          </Chip>
          <Button small icon="refresh-cw" disabled={busy} onClick={onSync}>
            同步最新知识（免费）
          </Button>
        </>
      )}
    </div>
  )
}
