import type { ImageTextForm } from '../../../contracts/content/image-text-request.ts'
import {
  IMAGE_TEXT_CAPTION_MAX,
  IMAGE_TEXT_MAX_IMAGES,
  IMAGE_TEXT_POINT_MAX,
  IMAGE_TEXT_POINTS_MAX,
  IMAGE_TEXT_TEMPLATE_HINTS,
  IMAGE_TEXT_TEMPLATE_LABELS,
  IMAGE_TEXT_TITLE_MAX,
  IMAGE_TEXT_TOPIC_MAX,
  type ImageTextTemplate,
} from '../../../domain/image-text.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Field, Input, Select, TextArea } from '../../../ui/controls/Field.tsx'
import { Choice } from '../../../ui/controls/Radio.tsx'
import type { FrameProps } from './image-text-frames.ts'

const TEMPLATES = Object.keys(IMAGE_TEXT_TEMPLATE_LABELS) as ImageTextTemplate[]
const IMAGE_COUNTS = Array.from({ length: IMAGE_TEXT_MAX_IMAGES }, (_, index) => index + 1)

interface FieldsProps {
  form: ImageTextForm
  onChange: (change: Partial<ImageTextForm>) => void
}

export function ImageTextFields({ form, onChange, studio }: FieldsProps & FrameProps) {
  const topicLength = form.topic.trim().length
  const counter = `${topicLength}/${IMAGE_TEXT_TOPIC_MAX} 字`
  return (
    <>
      <div
        className="col-span-full grid gap-3 sm:grid-cols-2"
        role="radiogroup"
        aria-label="生图模板"
      >
        {TEMPLATES.map((template) => (
          <Choice
            key={template}
            name="template"
            explanation={IMAGE_TEXT_TEMPLATE_HINTS[template]}
            checked={template === form.template}
            onChange={() =>
              onChange({ template, ...(template === 'multi-grid' && { imageCount: 1 }) })
            }
          >
            {`${IMAGE_TEXT_TEMPLATE_LABELS[template]}模板`}
          </Choice>
        ))}
      </div>
      <Field
        className="col-span-full"
        label="选题（画面主题）"
        hint={counter}
        error={topicLength > IMAGE_TEXT_TOPIC_MAX ? `${counter}，已超上限` : ''}
      >
        <TextArea
          rows={studio ? 2 : 3}
          maxLength={2200}
          placeholder="如：秋天护嗓的三个小知识，画面温暖明亮"
          value={form.topic}
          onChange={(event) => onChange({ topic: event.target.value })}
        />
      </Field>
      <Field label="风格词（可选）">
        <Input
          placeholder="如：扁平插画、清新配色"
          value={form.style}
          onChange={(event) => onChange({ style: event.target.value })}
        />
      </Field>
      {form.template === 'science' ? (
        <ScienceFields form={form} onChange={onChange} />
      ) : (
        <GridFields form={form} onChange={onChange} />
      )}
    </>
  )
}

function ScienceFields({ form, onChange }: FieldsProps) {
  const points = form.sciencePoints
  const pointsLabel = `要点（最多 ${IMAGE_TEXT_POINTS_MAX} 条，排进成品图）`
  return (
    <>
      <Field label="生成张数（每张一幅成品）">
        <Select
          value={form.imageCount}
          onChange={(event) => onChange({ imageCount: Number(event.target.value) })}
        >
          {IMAGE_COUNTS.map((count) => (
            <option key={count} value={count}>{`${count} 张`}</option>
          ))}
        </Select>
      </Field>
      <Field label="成品标题">
        <Input
          maxLength={IMAGE_TEXT_TITLE_MAX}
          placeholder={`≤${IMAGE_TEXT_TITLE_MAX} 字，如：秋天护嗓三件事`}
          value={form.scienceTitle}
          onChange={(event) => onChange({ scienceTitle: event.target.value })}
        />
      </Field>
      <div className="vyr-field" role="group" aria-label={pointsLabel}>
        <span className="soft dense">{pointsLabel}</span>
        {numbered(points).map(({ number, text }) => (
          <Input
            key={number}
            aria-label={`要点 ${number}`}
            placeholder={`要点 ${number}（≤${IMAGE_TEXT_POINT_MAX} 字）`}
            maxLength={IMAGE_TEXT_POINT_MAX}
            value={text}
            onChange={(event) =>
              onChange({ sciencePoints: points.with(number - 1, event.target.value) })
            }
          />
        ))}
        {points.length < IMAGE_TEXT_POINTS_MAX && (
          <Button
            small
            data-quick
            kind="quiet"
            icon="plus"
            className="justify-self-start"
            onClick={() => onChange({ sciencePoints: [...points, ''] })}
          >
            加一条要点
          </Button>
        )}
      </div>
    </>
  )
}

function GridFields({ form, onChange }: FieldsProps) {
  return (
    <>
      <Field label="成品标题（可选）" hint="多宫格固定生成 1 幅 2×2 拼版成品。">
        <Input
          aria-label="拼版标题"
          placeholder="拼版顶部标题，可留空"
          value={form.gridTitle}
          onChange={(event) => onChange({ gridTitle: event.target.value })}
        />
      </Field>
      {numbered(form.gridCaptions).map(({ number, text }) => (
        <Field key={number} label={`第 ${number} 格文案`}>
          <Input
            maxLength={IMAGE_TEXT_CAPTION_MAX}
            placeholder={`≤${IMAGE_TEXT_CAPTION_MAX} 字，可留空（该格不排字）`}
            value={text}
            onChange={(event) =>
              onChange({ gridCaptions: form.gridCaptions.with(number - 1, event.target.value) })
            }
          />
        </Field>
      ))}
    </>
  )
}

function numbered(texts: readonly string[]) {
  return texts.map((text, index) => ({ number: index + 1, text }))
}
