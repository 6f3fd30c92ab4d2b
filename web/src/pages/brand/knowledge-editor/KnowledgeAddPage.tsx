import { useSearchParams } from 'react-router'
import { ConsoleApi } from '../../../api/index.ts'
import { parseAlbumCategories } from '../../../contracts/media/album-category.ts'
import { CreditPriceNotice } from '../../../features/prices/CreditPriceNotice.tsx'
import { getSessionUser } from '../../../session/session-store.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { CheckBox } from '../../../ui/controls/CheckBox.tsx'
import { Segment } from '../../../ui/controls/Segment.tsx'
import { useResource } from '../../../ui/hooks/use-resource.ts'
import { BackButton } from '../../../ui/layout/BackLink.tsx'
import { Card } from '../../../ui/layout/Card.tsx'
import { PageHeader } from '../../../ui/layout/PageHeader.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { ForgetRequest } from '../../../ui/status/KeptRequestNote.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { AppendTarget } from './AppendTarget.tsx'
import { BrandSnapshotPanel } from './BrandSnapshotPanel.tsx'
import { KnowledgeFields } from './KnowledgeFields.tsx'
import { KnowledgeImport } from './KnowledgeImport.tsx'
import { useKnowledgeEditor, type KnowledgeEditor } from './use-knowledge-editor.ts'
import { VersionConflict } from './VersionConflict.tsx'

const NOT_STORED = '当前浏览器无法保留完整草稿，请在关闭或刷新页面前完成保存。'

const MODES = [
  { value: 'manual', label: '手动输入' },
  { value: 'url', label: '从网页导入' },
  { value: 'document', label: '从文档导入' },
] as const

/** Adds a knowledge item, adds to one, or with `?edit=` rewrites one. */
export function KnowledgeAddPage() {
  const editId = useSearchParams()[0].get('edit') ?? ''
  if (getSessionUser()?.role !== 'user') return <Note>请使用网页用户账号维护企业知识</Note>
  return <KnowledgeForm key={editId} editId={editId} />
}

function KnowledgeForm({ editId }: { editId: string }) {
  const editor = useKnowledgeEditor(editId)
  const { draft, action, change, item } = editor
  const options = useResource('knowledge-options', () => ConsoleApi.knowledgeOptions())
  const albums = useResource('albums', () =>
    ConsoleApi.albumCategories().then(parseAlbumCategories),
  )

  const showsFields = editId !== '' || draft.mode === 'manual' || draft.preview
  const isFilled = draft.append
    ? options.data?.some(({ id }) => id === draft.targetId) && draft.content.trim() !== ''
    : draft.title.trim() !== ''
  // Only sending it again unlocks an unsettled save, even if what it adds to has been deleted since.
  const isReady = draft.requestId !== undefined || (editor.isLoaded && options.data && isFilled)
  const maySave = isReady && !editor.conflict && !action.busy
  const problem = item.error || options.error || albums.error || (editor.isUnstored && NOT_STORED)

  return (
    <>
      <PageHeader
        topic={
          <BackButton disabled={action.busy} onClick={editor.leave}>
            返回知识库
          </BackButton>
        }
        title={editId ? '编辑知识' : '添加知识'}
      />
      <div className="grid max-w-190 grid-cols-1 gap-4 **:scroll-mb-28">
        <CreditPriceNotice className="cap" />
        {item.loading && <p role="status">加载中...</p>}
        <InlineMessage text={problem || ''} ok={false} />
        {editor.conflict && (
          <VersionConflict itemId={editId || draft.targetId} onAccept={editor.acceptVersion} />
        )}
        <Card padded>
          <fieldset className="vyr-form-grid min-w-0" disabled={editor.locked}>
            {!editId && (
              <div className="vyr-actions col-span-full justify-between">
                <Segment
                  label="录入方式"
                  options={MODES}
                  value={draft.mode}
                  onChange={(mode) => {
                    change({ mode })
                    action.dismiss()
                  }}
                />
                <CheckBox
                  checked={draft.append}
                  onChange={({ target }) =>
                    change(target.checked ? START_APPENDING : { append: false })
                  }
                >
                  补充已有知识库
                </CheckBox>
              </div>
            )}
            {draft.append && <AppendTarget options={options.data} editor={editor} />}
            {!editId && <KnowledgeImport editor={editor} />}
            {!editId && !draft.append && draft.mode === 'manual' && (
              <BrandSnapshotPanel editor={editor} />
            )}
            <KnowledgeFields editor={editor} albums={albums.data} showsAll={showsFields} />
          </fieldset>
        </Card>
        {/* The form is longer than the window: its button and what came of it stay in view. */}
        <div className="sticky bottom-0 grid gap-2 border-t border-line bg-canvas py-3">
          <InlineMessage {...action.message} />
          {draft.requestId && !action.busy && (
            <Note tone="warning">
              已保留上次保存请求，继续保存会核对结果，不会重复扣费。
              <ForgetRequest
                place="品牌知识库"
                onForget={() => editor.change({ requestId: undefined, expectedCost: undefined })}
              />
            </Note>
          )}
          <div className="vyr-actions">
            {showsFields && (
              <Button
                kind="primary"
                busy={action.running === 'save'}
                disabled={!maySave}
                onClick={editor.save}
              >
                {saveLabel(editor)}
              </Button>
            )}
            <Button disabled={action.busy} onClick={editor.leave}>
              取消
            </Button>
          </div>
        </div>
      </div>
    </>
  )
}

const START_APPENDING = { append: true, content: '', source: '', imageUrls: [], preview: false }

function saveLabel({ action, draft, price }: KnowledgeEditor): string {
  if (action.running === 'save') return '保存中...'
  if (draft.requestId) return '继续保存'
  return draft.append ? '补充知识' : `保存（${price}算力）`
}
