import { ConsoleApi } from '../../../api/index.ts'
import type { KnowledgeChoice } from '../../../contracts/brand/knowledge.ts'
import { Field, Select } from '../../../ui/controls/Field.tsx'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import type { KnowledgeEditor } from './use-knowledge-editor.ts'

const SHOWN_CHARACTERS = 180

interface AppendTargetProps {
  options: readonly KnowledgeChoice[] | undefined
  editor: KnowledgeEditor
}

/** Chooses the item that is added to, and shows how it begins. */
export function AppendTarget({ options = [], editor: { draft, change } }: AppendTargetProps) {
  const { targetId } = draft
  const target = useResource(targetId, () => ConsoleApi.knowledgeById(targetId), {
    enabled: targetId !== '',
  })
  const content = target.data?.content ?? ''
  const choose = (id: string) =>
    change({ targetId: id, expectedUpdatedAt: options.find((one) => one.id === id)?.updatedAt })

  return (
    <Field
      className="col-span-full"
      label="选择已有知识"
      hint={content.slice(0, SHOWN_CHARACTERS) + (content.length > SHOWN_CHARACTERS ? '...' : '')}
    >
      <Select value={targetId} onChange={(event) => choose(event.target.value)}>
        <option value="">请选择要补充的知识条目</option>
        {options.map(({ id, title }) => (
          <option key={id} value={id}>
            {title}
          </option>
        ))}
      </Select>
    </Field>
  )
}
