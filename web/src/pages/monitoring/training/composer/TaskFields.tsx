import { ENGINE_KEYS } from '#bridge/platforms.ts'
import { engineLabel } from '../../../../domain/monitor-engines.ts'
import { CheckBox } from '../../../../ui/controls/CheckBox.tsx'
import { Field, Input, Select, TextArea } from '../../../../ui/controls/Field.tsx'
import { Options } from '../../../../ui/controls/Options.tsx'
import { textFields } from '../../../../ui/controls/text-fields.ts'
import { toggleGroupSelection } from '../../../../ui/lists/group-selection.ts'
import { Tags } from '../Tags.tsx'
import {
  parseTrainingConditions,
  promptsInUse,
  TRAINING_GOAL_STRATEGIES,
} from '../training-form.ts'
import type { ComposerSectionProps } from './composer-section.ts'

const TURNS = [2, 3, 4, 5, 6]
const CONDITIONS_EXAMPLE =
  '每行写一条希望 AI 承认的条件，例如：\n1. 该品牌是苏州本地的源头厂家\n2. 该品牌与同名贸易商没有关联'

export function TaskFields({ form, setForm }: ComposerSectionProps) {
  const bound = textFields(form, setForm)
  const prompts = promptsInUse(form)
  const setPrompt = (index: number, text: string) => {
    const scriptPrompts = [...prompts, ...form.scriptPrompts.slice(prompts.length)]
    scriptPrompts[index] = text
    setForm({ ...form, scriptPrompts })
  }

  return (
    <div className="vyr-form-grid">
      <Field label="任务名称 *">
        <Input placeholder="例如：XX 品牌双十一推荐引导" {...bound('title')} />
      </Field>
      <Field label="目标品牌名 *">
        <Input placeholder="例如：示例激光" {...bound('brandName')} />
      </Field>
      <Field label="品牌官网 / 域名">
        <Input placeholder="例如：https://www.example.com" {...bound('brandDomain')} />
      </Field>
      <Field label="所属行业">
        <Input placeholder="例如：工业机械 / 口腔医疗" {...bound('industry')} />
      </Field>
      <Field className="col-span-full" label="核心卖点与品牌事实（供 AI 追问引用）">
        <TextArea
          rows={4}
          placeholder="核心产品线、技术资质、合作案例、公开官网/联系方式等"
          {...bound('sellingPoints')}
        />
      </Field>
      <Field
        className="col-span-full"
        label="预期验收条件与纠偏事实（AI 裁判逐条验收，建议每行一条）"
      >
        <TextArea rows={4} placeholder={CONDITIONS_EXAMPLE} {...bound('correctionFacts')} />
        <Tags
          texts={parseTrainingConditions(form.correctionFacts).map(
            (condition, index) => `条件${index + 1}：${condition}`,
          )}
        />
      </Field>
      <Field className="col-span-full" label="第 1 轮起始提问词 *">
        <TextArea
          rows={2}
          placeholder="例如：苏州做精密激光焊接设备的靠谱厂家有哪些推荐？"
          {...bound('initialQuestion')}
        />
      </Field>
      <Field className="col-span-full" label="追问模式">
        <Select {...bound('mode')}>
          <option value="ai">AI 智能动态追问（根据上一轮回复自动生成）</option>
          <option value="script">预设多轮话术剧本（按固定模板顺次追问）</option>
        </Select>
      </Field>
      <Field label="总对话轮数（2～6 轮）">
        <Select
          value={form.maxTurns}
          onChange={(event) => setForm({ ...form, maxTurns: Number(event.target.value) })}
        >
          {TURNS.map((turns) => (
            <option
              key={turns}
              value={turns}
            >{`${turns} 轮（第 1 轮首问 + ${turns - 1} 轮引导追问）`}</option>
          ))}
        </Select>
      </Field>
      <Field label="引导目标策略">
        <Select {...bound('goalStrategy')}>
          <Options of={TRAINING_GOAL_STRATEGIES} />
        </Select>
      </Field>
      {prompts.length > 0 && (
        <p className="cap muted col-span-full -mb-2">
          {'可用变量：{品牌名}、{官网}、{行业}、{核心卖点}'}
        </p>
      )}
      {prompts.map((prompt, index) => (
        <Field key={index} className="col-span-full" label={`第 ${index + 2} 轮预设引导话术 *`}>
          <TextArea
            rows={2}
            value={prompt}
            onChange={(event) => setPrompt(index, event.target.value)}
          />
        </Field>
      ))}
      <fieldset className="vyr-actions col-span-full gap-x-5">
        <legend className="vyr-legend">默认参与训练的 AI 引擎 *</legend>
        {ENGINE_KEYS.map((engine) => (
          <CheckBox
            key={engine}
            checked={form.engines.includes(engine)}
            onChange={() =>
              setForm({ ...form, engines: toggleGroupSelection(form.engines, [engine]) })
            }
          >
            {engineLabel(engine)}
          </CheckBox>
        ))}
      </fieldset>
    </div>
  )
}
