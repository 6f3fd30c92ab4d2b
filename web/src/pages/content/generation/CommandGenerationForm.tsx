import { useState } from 'react'
import type { CommandTemplate } from '../../../contracts/content/command-template.ts'
import type { CommandGeneration } from '../../../contracts/content/generation-request.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Field, Input, Select } from '../../../ui/controls/Field.tsx'
import { Options } from '../../../ui/controls/Options.tsx'
import { toggleGroupSelection } from '../../../ui/lists/group-selection.ts'
import { PickList, ToggleAll, type PickOption } from '../../../ui/lists/PickList.tsx'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import {
  ArticleCountSelect,
  GenerationFooter,
  PlatformStyleSelect,
  type FormProps,
} from './GenerationFields.tsx'

const TARGET_ENGINE_OPTIONS = {
  deepseek: 'DeepSeek',
  doubao: '豆包',
  qwen: '通义千问',
  yuanbao: '腾讯元宝',
  ernie: '文心一言',
}

interface CommandGenerationFormProps extends FormProps<CommandGeneration> {
  commands: readonly CommandTemplate[]
  loading: boolean
  /** The commands couldn't be read. */
  failed: boolean
}

export function CommandGenerationForm({
  value,
  onChange,
  commands,
  loading,
  failed,
}: CommandGenerationFormProps) {
  const [status, setStatus] = useState('all')
  const { templateIds } = value
  const choose = (ids: string[]) => onChange({ templateIds: ids })
  const usable = commands.filter(({ needsReview }) => !needsReview).map(({ id }) => id)
  const known = commands.map(({ id }) => id)
  const tickable = known.filter((id) => usable.includes(id) || templateIds.includes(id))
  const deleted = templateIds.filter((id) => !known.includes(id))
  const shown = commands.filter(
    ({ needsReview }) => status === 'all' || needsReview === (status === 'review'),
  )

  let nothing = '暂无生文指令，请先在「生文指令」页面创建指令模板'
  if (loading) nothing = '正在读取生文指令...'
  if (failed) nothing = '生文指令读取失败'

  return (
    <>
      <Field
        label="任务名称 *"
        hint="同一任务名称的文章将归为一组，便于后续批量发布和排期。"
        className="max-w-190"
      >
        <Input
          placeholder="输入本次生成任务名称，例如：品牌词第一轮优化"
          maxLength={200}
          value={value.planName}
          onChange={(event) => onChange({ planName: event.target.value })}
        />
      </Field>
      {commands.length === 0 ? (
        <EmptyState icon="square-terminal" loading={loading} failed={failed} text={nothing} />
      ) : (
        <>
          <PickList
            options={shown.map(commandOption)}
            selected={templateIds}
            onChange={choose}
            filters={status}
            texts={{
              search: '搜索指令名称或品牌',
              noMatch: '没有匹配的生文指令',
              pager: '生文指令分页',
              unit: '条指令',
            }}
            renderTools={() => (
              <>
                <Select
                  small
                  className="w-auto"
                  aria-label="指令状态"
                  value={status}
                  onChange={(event) => setStatus(event.target.value)}
                >
                  <option value="all">全部指令</option>
                  <option value="usable">可直接生文</option>
                  <option value="review">需先编辑</option>
                </Select>
                <ToggleAll
                  what="可用指令"
                  group={tickable}
                  selected={templateIds}
                  onChange={choose}
                />
              </>
            )}
          />
          {/* A command that was deleted since it was ticked has no box left to untick. */}
          {deleted.length > 0 && (
            <Note tone="warning">
              {`${deleted.length} 条已选指令已被删除。`}
              <Button
                small
                kind="quiet"
                onClick={() => choose(toggleGroupSelection(templateIds, deleted))}
              >
                移除失效选择
              </Button>
            </Note>
          )}
          <div className="grid max-w-190 gap-3 sm:grid-cols-3">
            <Field label="目标引擎">
              <Select
                value={value.targetEngine}
                onChange={(event) => onChange({ targetEngine: event.target.value })}
              >
                <Options of={TARGET_ENGINE_OPTIONS} />
              </Select>
            </Field>
            <PlatformStyleSelect
              hint=""
              value={value.platformStyle}
              onChange={(platformStyle) => onChange({ platformStyle })}
            />
            <ArticleCountSelect value={value} onChange={onChange} />
          </div>
          <GenerationFooter
            label={`生成 ${value.articleCount} 篇内容`}
            count={value.articleCount}
            disabled={templateIds.length === 0 || !templateIds.every((id) => usable.includes(id))}
            note="按目标平台调整投稿平台风格与篇幅语气；与「目标引擎」不同，不改变所用模型。"
          />
        </>
      )}
    </>
  )
}

function commandOption(command: CommandTemplate): PickOption {
  const { id, name, brandName, needsReview, missingQuestionCount, questionIds } = command
  const problem = missingQuestionCount
    ? '提问词已清理，请先编辑指令重新选词'
    : '资料不完整，请先编辑指令'
  return {
    id,
    label: name || '未命名指令',
    detail: needsReview ? problem : `${brandName} · ${questionIds.length} 个提问词`,
    searched: [name, brandName],
    unavailable: needsReview,
  }
}
