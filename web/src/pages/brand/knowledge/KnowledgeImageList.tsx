import { Button } from '../../../ui/controls/Button.tsx'

interface KnowledgeImageListProps {
  images: readonly string[]
  /** Without it nothing can be removed. */
  onChange?: (images: string[]) => void
}

/** The images may come from any site, which must not learn where they are shown. */
export function KnowledgeImageList({ images, onChange }: KnowledgeImageListProps) {
  if (images.length === 0) return null
  return (
    <div className="col-span-full grid gap-1.5">
      <span className="soft dense">文档图片</span>
      <ul className="vyr-thumbs">
        {images.map((address, index) => (
          <li key={address}>
            <span className="vyr-picture">
              <img
                src={address}
                alt={`知识图片 ${index + 1}`}
                loading="lazy"
                referrerPolicy="no-referrer"
              />
            </span>
            {onChange && (
              <Button
                small
                kind="quiet"
                aria-label={`移除图片 ${index + 1}`}
                onClick={() => onChange(images.toSpliced(index, 1))}
              >
                移除
              </Button>
            )}
          </li>
        ))}
      </ul>
    </div>
  )
}
