import { useState } from 'react'
import type { QuestionGenerationResult } from '../../../contracts/brand/question-generation.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { bringIntoView } from '../../../ui/focus/bring-into-view.ts'
import type { ActionMessage } from '../../../ui/hooks/use-action.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { PickList, ToggleAll } from '../../../ui/lists/PickList.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'

interface GeneratedQuestionsProps {
  result: QuestionGenerationResult
  saving: boolean
  message: ActionMessage
  onSave: (questions: string[]) => void
}

export function GeneratedQuestions({ result, saving, message, onSave }: GeneratedQuestionsProps) {
  const { questions, cost } = result
  const [selected, setSelected] = useState(questions)
  const tools = () => <ToggleAll group={questions} selected={selected} onChange={setSelected} />

  return (
    <Card
      padded
      ref={bringIntoView}
      title="选择要保存的提问词"
      description={`已生成 ${questions.length} 条提问词，本次消耗 ${cost} 算力。请选择需要保存的内容。`}
    >
      <fieldset className="grid min-w-0 gap-3" disabled={saving}>
        <PickList
          options={questions.map((question) => ({ id: question, label: question }))}
          selected={selected}
          onChange={setSelected}
          texts={{
            search: '搜索生成的提问词',
            noMatch: '没有匹配的提问词',
            pager: '生成提问词分页',
            unit: '条提问词',
          }}
          renderTools={tools}
        />
        <div className="vyr-actions">
          <Button
            kind="primary"
            busy={saving}
            disabled={selected.length === 0}
            onClick={() => onSave(selected)}
          >
            {saving ? '保存中…' : '保存选中提问词'}
          </Button>
          <InlineMessage {...message} />
        </div>
      </fieldset>
    </Card>
  )
}
