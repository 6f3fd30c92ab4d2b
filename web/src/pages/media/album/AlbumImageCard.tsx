import { classNames } from '../../../ui/class-names.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { CheckBox } from '../../../ui/controls/CheckBox.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'
import { materialLine, type AlbumImage } from './album-image.ts'
import { AlbumImageView } from './AlbumImageView.tsx'

interface AlbumImageCardProps {
  image: AlbumImage
  category: string
  selected: boolean
  disabled: boolean
  onToggle: () => void
  onPreview: () => void
  onEdit: () => void
  onDelete: () => void
}

export function AlbumImageCard({
  image,
  category,
  selected,
  disabled,
  ...on
}: AlbumImageCardProps) {
  const { name, tags, description } = image
  return (
    <article className={classNames('vyr-media-tile', selected && 'is-selected')} aria-label={name}>
      <button
        type="button"
        className="vyr-media-cover"
        aria-label={`预览图片：${name}`}
        onClick={on.onPreview}
      >
        <AlbumImageView image={image} />
      </button>
      <CheckBox
        aria-label={`选择图片：${name}`}
        checked={selected}
        disabled={disabled}
        onChange={on.onToggle}
      >
        <b className="truncate" title={name}>
          {name}
        </b>
      </CheckBox>
      <p className="cap muted flex flex-wrap gap-x-2 wrap-anywhere">
        <span className="soft">{category}</span>
        <span>{materialLine(image.material)}</span>
      </p>
      {tags.length > 0 && (
        <div className="flex flex-wrap gap-1">
          {[...new Set(tags)].map((tag) => (
            <Chip key={tag} className="max-w-full" title={tag}>
              <span className="truncate">{tag}</span>
            </Chip>
          ))}
        </div>
      )}
      {description && <p className="cap soft line-clamp-2 wrap-anywhere">{description}</p>}
      <footer>
        <Button small aria-label={`素材信息：${name}`} disabled={disabled} onClick={on.onEdit}>
          编辑素材信息
        </Button>
        <Button
          small
          soft
          kind="danger"
          aria-label={`删除图片：${name}`}
          disabled={disabled}
          onClick={on.onDelete}
        >
          删除
        </Button>
      </footer>
    </article>
  )
}
