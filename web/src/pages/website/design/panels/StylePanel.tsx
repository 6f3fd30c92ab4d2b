/*
 * Changes the look of the whole site: template, palette, heading font and spacing. Each of these
 * can be set in two places, by the quick controls on top and by the dropdowns in the fold below,
 * and both read from the draft and write a new one through the same helpers. The fold also has
 * dropdowns for the previewed page and device, which change the view and leave the draft alone.
 */
import { Button } from '../../../../ui/controls/Button.tsx'
import { Segment } from '../../../../ui/controls/Segment.tsx'
import {
  Choice,
  pageOptions,
  PALETTE_OPTIONS,
  Pills,
  TEMPLATE_OPTIONS,
} from '../choice-controls.tsx'
import {
  DESIGN_PALETTES,
  DESIGN_TEMPLATES,
  draftSwatch,
  SPACINGS,
  TYPOGRAPHIES,
  withTemplate,
} from '../model/catalogue.ts'
import { TemplateThumbnail } from '../TemplateThumbnail.tsx'
import type { DraftPanelProps } from './PanelFold.tsx'

/**
 * The dropdown wants plain text labels, so it gets its own list of names beside the options used
 * by the pills.
 */
const PALETTE_NAMES = DESIGN_PALETTES.map(({ palette, name }) => ({ value: palette, label: name }))
/**
 * The dropdown shows the long label, whereas the segment control takes the catalogue entries as
 * they are.
 */
const TYPOGRAPHY_NAMES = TYPOGRAPHIES.map(({ value, longLabel }) => ({ value, label: longLabel }))
/**
 * The values end up in the view's device, where the studio compares them with 'phone'; renaming
 * one here means changing it there and in the studio's own list.
 */
const DEVICES = [
  { value: 'computer', label: '电脑' },
  { value: 'phone', label: '手机 · 最宽 390px' },
]

export function StylePanel({
  workspace,
  draft,
  view,
  onCompare,
}: DraftPanelProps & { onCompare: () => void }) {
  const { locked, editDraft } = workspace
  // Used by the cards and the dropdown alike, so both ways of switching give the same draft.
  const switchTemplate = (style: string) => editDraft(withTemplate(draft, style))
  // Builds the value, the lock and the change handler for one field of the draft, to be spread
  // into a control. With setting('spacing'), a choice of x stores a copy of the draft whose
  // spacing is x and whose other fields are untouched.
  const setting = (name: 'palette' | 'typography' | 'spacing') => ({
    value: draft[name],
    disabled: locked,
    onChange: (value: string) => editDraft({ ...draft, [name]: value }),
  })

  // The thumbnails are all drawn with the draft's present swatch, so they follow a change of
  // palette. The dropdowns for page and device take no lock, since looking at another page changes
  // nothing that is being saved or published.
  return (
    <section className="vyr-card grid grid-cols-1 gap-3 p-4">
      <div>
        <div className="flex items-center justify-between">
          <h3>外观风格与整站模板</h3>
          <Button small kind="quiet" disabled={locked} onClick={onCompare}>
            全屏对比 →
          </Button>
        </div>
        <p className="muted cap">0 算力即时切换，点击任意模板或色点左侧立即预览</p>
      </div>
      <div className="vyr-design-cards is-small" role="radiogroup" aria-label="切换草稿模板">
        {DESIGN_TEMPLATES.map(({ style, name, badge }) => (
          <div key={style} className="vyr-design-card">
            <button
              type="button"
              role="radio"
              title={badge}
              aria-checked={style === draft.style}
              disabled={locked}
              onClick={() => switchTemplate(style)}
            >
              <TemplateThumbnail template={style} swatch={draftSwatch(draft)} />
              <b className="dense mt-1 font-semibold">{name}</b>
              <span className="muted cap truncate">{badge}</span>
            </button>
          </div>
        ))}
      </div>
      <div className="grid grid-cols-[auto_1fr] items-baseline justify-items-start gap-3">
        <span className="soft dense">主题配色</span>
        <Pills label="切换草稿配色" options={PALETTE_OPTIONS} {...setting('palette')} />
        <span className="soft dense">标题字体</span>
        <Segment label="标题字体" options={TYPOGRAPHIES} {...setting('typography')} />
        <span className="soft dense">版面间距</span>
        <Segment label="版面间距" options={SPACINGS} {...setting('spacing')} />
      </div>
      <details>
        <summary className="soft dense">表单快速选择（页面 / 模板 / 参数）</summary>
        <div className="mt-2 grid grid-cols-2 gap-3">
          <Choice
            label="预览页面"
            options={pageOptions(draft.pages)}
            value={view.slug}
            onChange={view.setSlug}
          />
          <Choice
            label="官网模板（免费切换）"
            options={TEMPLATE_OPTIONS}
            value={draft.style}
            disabled={locked}
            onChange={switchTemplate}
          />
          <Choice label="主题配色" options={PALETTE_NAMES} {...setting('palette')} />
          <Choice label="标题字体" options={TYPOGRAPHY_NAMES} {...setting('typography')} />
          <Choice label="版面间距" options={SPACINGS} {...setting('spacing')} />
          <Choice
            label="预览尺寸"
            options={DEVICES}
            value={view.device}
            onChange={view.setDevice}
          />
        </div>
      </details>
    </section>
  )
}
