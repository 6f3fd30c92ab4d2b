import { CommandMetaPromptEditor } from '../../../features/meta-prompt/CommandMetaPromptEditor.tsx'
import { Button } from '../../../ui/controls/Button.tsx'
import { FoldedCard } from '../../../ui/layout/FoldedCard.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { ForWebUser } from '../ForWebUser.tsx'
import { EMPTY_DRAFT } from './command-draft.ts'
import { CommandList } from './CommandList.tsx'
import { CommandEditor } from './editor/CommandEditor.tsx'
import { CommandSeedSource } from './seeds/CommandSeedSource.tsx'
import { useCommandWorkspace } from './use-command-workspace.ts'

export function CommandPage() {
  return (
    <ForWebUser refusal="请使用网页用户账号维护写作指令">
      <Commands />
    </ForWebUser>
  )
}

function Commands() {
  const workspace = useCommandWorkspace()
  const { draft, action } = workspace
  return (
    <>
      <CommandSeedSource workspace={workspace} />
      <PageHeader
        title="生文指令"
        description="通过指令模板批量生成VYR优化内容"
        actions={
          !draft.open && (
            <Button
              kind="primary"
              icon="plus"
              disabled={action.busy}
              onClick={() => workspace.turnTo({ ...EMPTY_DRAFT, open: true })}
            >
              新建指令
            </Button>
          )
        }
      />
      {workspace.unsaved && <Note tone="warning">浏览器无法保存草稿，请在离开前完成保存</Note>}
      <FoldedCard title="本账号元提示词">
        <div className="vyr-card-body">
          <CommandMetaPromptEditor scope="account" />
        </div>
      </FoldedCard>
      {draft.open ? (
        <CommandEditor key={draft.editId} workspace={workspace} />
      ) : (
        <CommandList workspace={workspace} />
      )}
      {workspace.dialog}
    </>
  )
}
