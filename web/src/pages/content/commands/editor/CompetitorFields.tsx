import { ConsoleApi } from '../../../../api/index.ts'
import { ensure, listOf, recordOf, text } from '../../../../contracts/readers.ts'
import type { Step } from '../../../../session/session-scope.ts'
import { Button } from '../../../../ui/controls/Button.tsx'
import { Field, TextArea } from '../../../../ui/controls/Field.tsx'
import { Segment } from '../../../../ui/controls/Segment.tsx'
import { useNotify } from '../../../../ui/dialogs/FeedbackDialog.tsx'
import type { CommandWorkspace } from '../use-command-workspace.ts'

const EXAMPLE = ['每行填写一个竞品品牌名称，例如：', '竞品品牌A', '竞品品牌B', '竞品品牌C'].join(
  '\n',
)
const POSITIONS = ['1', '2', '3', '4', '5'].map((value) => ({ value, label: value }))

export function CompetitorFields({ workspace }: { workspace: CommandWorkspace }) {
  const { action, change, options } = workspace
  const { questionIds, competitors, brandPosition } = workspace.draft.form
  const { notify, dialog } = useNotify()
  const importing = action.running === 'competitors'
  const count = questionIds.length
  const source =
    count > 0
      ? `将按已选的 ${count} 个提问词精确匹配监控结果并载入竞品品牌。`
      : '请先选择提问词，再从监控竞品库载入对应竞品。'

  // The fields are locked while it runs, so the form is still the one that it started from.
  const importNames = async (step: Step) => {
    const chosen = options.data?.questions.filter(({ id }) => questionIds.includes(id)) ?? []
    const reply = await step(() =>
      ConsoleApi.competitorsByQuestions(chosen.map(({ question }) => question)),
    )
    ensure(listOf(recordOf({ name: text() }))(reply), '竞品响应格式无效')
    const names = reply.map(({ name }) => name).filter((name) => name !== '')
    if (names.length === 0) return notify('选中提问词暂无竞品监控数据，请先执行该提问词的监控任务')
    const typed = competitors.split('\n').filter((line) => line !== '')
    change({ competitors: [...new Set([...typed, ...names])].join('\n') })
  }

  return (
    <div className="col-span-full grid gap-2">
      <Field
        label="5. 竞品品牌"
        hint={`${source}填写竞品后，AI生成内容时会将您的品牌与竞品一同提及，实现多品牌曝光。`}
      >
        <TextArea
          rows={4}
          maxLength={4020}
          placeholder={EXAMPLE}
          value={competitors}
          onChange={(event) => change({ competitors: event.target.value })}
        />
      </Field>
      <div className="vyr-actions dense soft">
        自己品牌排在第
        <Segment
          label="品牌排序"
          options={POSITIONS}
          value={String(brandPosition)}
          onChange={(value) => change({ brandPosition: Number(value) })}
        />
        位
        <Button
          small
          icon="download"
          className="ml-auto"
          busy={importing}
          disabled={count === 0 || !options.data}
          title={count > 0 ? '根据已选提问词从监控竞品库载入' : '请先选择提问词'}
          onClick={() => void action.look('载入竞品失败', importNames, 'competitors')}
        >
          {importing ? '载入中...' : '从监控竞品库载入'}
        </Button>
      </div>
      {dialog}
    </div>
  )
}
