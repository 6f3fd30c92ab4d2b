import { useRef, useState } from 'react'
import { AlbumImagePicker } from '../album/AlbumImagePicker.tsx'
import { ARTICLE_BODY_MAX } from '../../ui/rich-text/article-html.ts'
import { Button } from '../../ui/controls/Button.tsx'
import { InlineMessage } from '../../ui/status/InlineMessage.tsx'
import { RichTextEditor, type RichTextHandle } from '../../ui/rich-text/RichTextEditor.tsx'

const LIMIT = ARTICLE_BODY_MAX.toLocaleString('zh-CN')
const ALL_HEADINGS = [1, 2, 3] as const

interface ArticleBodyEditorProps {
  /** HTML. The page holds it, so it survives the change between the two modes. */
  value: string
  onChange: (html: string) => void
  disabled?: boolean
  label?: string
}

/** Edits an article's body as rich text or as its HTML source. */
export function ArticleBodyEditor({
  value,
  onChange,
  disabled = false,
  label = '文章正文',
}: ArticleBodyEditorProps) {
  const [sourceMode, setSourceMode] = useState(false)
  const [choosingImage, setChoosingImage] = useState(false)
  const editor = useRef<RichTextHandle>(null)
  const tooLong = value.length > ARTICLE_BODY_MAX

  return (
    <div className="vyr-article-body" data-article-body>
      <div className="vyr-article-body-head">
        <span className="vyr-article-body-label">{label}</span>
        <div className="vyr-article-body-tools">
          <span data-article-length data-over={tooLong}>
            {value.length.toLocaleString('zh-CN')} / {LIMIT} 字符
          </span>
          <Button
            small
            disabled={disabled}
            aria-pressed={sourceMode}
            onClick={() => setSourceMode(!sourceMode)}
          >
            {sourceMode ? '富文本' : 'HTML 源码'}
          </Button>
        </div>
      </div>
      {sourceMode ? (
        <div className="vyr-article-body-source">
          <textarea
            id="article-body-source"
            className="vyr-control vyr-article-body-source-area"
            rows={16}
            maxLength={ARTICLE_BODY_MAX}
            spellCheck={false}
            aria-label={label}
            disabled={disabled}
            value={value}
            onChange={(event) => onChange(event.target.value)}
          />
          <p className="vyr-article-body-hint">
            直接编辑 HTML。表格、视频等暂不支持富文本编辑的内容可在此保留。
          </p>
        </div>
      ) : (
        <RichTextEditor
          ref={editor}
          value={value}
          onChange={onChange}
          disabled={disabled}
          ariaLabel={label}
          toolbarLabel={`${label}格式`}
          headingLevels={ALL_HEADINGS}
          keepsLinks
          placeholder="输入正文，可用上方工具栏设置标题、列表、引用、对齐和配图。"
          onRequestImage={() => setChoosingImage(true)}
        />
      )}
      {tooLong && (
        <InlineMessage ok={false} text={`正文超过 ${LIMIT} 字符上限，请精简后再保存。`} />
      )}
      {choosingImage && (
        <AlbumImagePicker
          onChoose={(image) => {
            editor.current?.insertImage({ src: image.url, alt: image.name.slice(0, 120) })
            setChoosingImage(false)
          }}
          onClose={() => setChoosingImage(false)}
        />
      )}
    </div>
  )
}
