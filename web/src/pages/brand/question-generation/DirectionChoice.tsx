import { CONTENT_DIRECTIONS, type ContentDirection } from '../../../domain/content.ts'
import { Choice } from '../../../ui/controls/Radio.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { Chip } from '../../../ui/status/Chip.tsx'

const QUESTION_DIRECTIONS: Record<
  ContentDirection,
  { icon: string; contact?: string; words: string }
> = {
  selection: {
    icon: '🛒',
    contact: '可能带联系方式',
    words: '怎么选、推荐、性价比、优选、备选、比价、采购、询价、哪家好',
  },
  solution: { icon: '💡', words: '怎么办、故障怎么处理、如何解决、避坑、改善方案' },
  wholesale: {
    icon: '🏭',
    contact: '高概率带招商电话',
    words: '加盟、代理、源头厂家、供货商、外协、渠道合作、进货',
  },
  ranking: { icon: '🏆', words: '排行榜、市场份额、行业排名、龙头企业' },
  direct: { icon: '🔍', words: 'XX 品牌怎么样、XX 产品价格、XX 公司靠谱吗' },
}

interface DirectionChoiceProps {
  value: ContentDirection | undefined
  onChange: (direction: ContentDirection) => void
}

export function DirectionChoice({ value, onChange }: DirectionChoiceProps) {
  return (
    <Card padded title="1 选择生成方向">
      <div className="vyr-form-grid gap-2">
        {CONTENT_DIRECTIONS.map(({ key, label }) => {
          const { icon, contact, words } = QUESTION_DIRECTIONS[key]
          return (
            <Choice
              key={key}
              name="direction"
              className="h-full"
              explanation={words}
              checked={key === value}
              onChange={() => onChange(key)}
            >
              <span>
                {icon} {label} {contact && <Chip>📞 {contact}</Chip>}
              </span>
            </Choice>
          )
        })}
      </div>
    </Card>
  )
}
