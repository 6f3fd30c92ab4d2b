import { Button } from '../../../../ui/controls/Button.tsx'
import { DESIGN_TEMPLATES, generationSwatch } from '../model/catalogue.ts'
import { TemplateThumbnail } from '../TemplateThumbnail.tsx'
import type { GenerationChoices } from './use-generation-choices.ts'

const AUTO = {
  style: 'auto',
  name: 'AI 智能匹配',
  badge: '自动选型',
  summary: '根据您的品牌行业、知识库与媒体素材，自动挑选最契合的版式结构与配色。',
  recommendedPages: undefined,
}

interface TemplateCardsProps {
  choices: GenerationChoices
  locked: boolean
  onOpenGallery: (style: string) => void
}

export function TemplateCards({ choices, locked, onOpenGallery }: TemplateCardsProps) {
  return (
    <div className="grid gap-3">
      <div className="flex flex-wrap items-baseline gap-x-3">
        <h3>1. 选择官网模板方向</h3>
        <p className="muted cap">
          点击卡片选中风格；点击「预览模板效果」免费查看真实网页（不扣算力）
        </p>
      </div>
      <div className="vyr-design-cards" role="radiogroup" aria-label="官网模板选择">
        {[AUTO, ...DESIGN_TEMPLATES].map(({ style, name, badge, summary, recommendedPages }) => {
          const isAuto = style === 'auto'
          return (
            <div key={style} className="vyr-design-card">
              <button
                type="button"
                role="radio"
                aria-checked={style === choices.style}
                disabled={locked}
                onClick={() => choices.chooseStyle(style)}
              >
                <TemplateThumbnail
                  template={style}
                  swatch={generationSwatch(isAuto ? choices.style : style, choices.palette)}
                />
                <b className="mt-2">{name}</b>
                <span className="muted cap">{badge}</span>
                <span className="soft cap mt-1">{summary}</span>
              </button>
              <div className="grid gap-1.5 px-2.5 pb-2.5">
                <span className="muted cap">
                  {isAuto ? '支持生成后免费换模板' : `推荐 ${recommendedPages} 页`}
                </span>
                <Button small onClick={() => onOpenGallery(isAuto ? 'academy' : style)}>
                  {isAuto ? '浏览全部模板' : '预览模板效果'}
                </Button>
              </div>
            </div>
          )
        })}
      </div>
    </div>
  )
}
