import { useRef, useState } from 'react'
import { OfficialMediaApi } from '../../../api/official-media.ts'
import {
  parseAdminCatalogPage,
  type AdminMediaResource,
} from '../../../contracts/official-media/catalog.ts'
import { ensure } from '../../../contracts/readers.ts'
import { sessionSignal } from '../../../session/session-scope.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { useAction } from '../../../ui/hooks/use-action.ts'
import { Card } from '../../../ui/layout/Card.tsx'
import { PagerBar } from '../../../ui/lists/ListPagination.tsx'
import { ListSkeleton } from '../../../ui/lists/ListSkeleton.tsx'
import { useServerPaging } from '../../../ui/lists/use-server-paging.ts'
import { EmptyState } from '../../../ui/status/EmptyState.tsx'
import { InlineMessage } from '../../../ui/status/InlineMessage.tsx'
import { LoadFailure } from '../../../ui/status/LoadFailure.tsx'
import { Note } from '../../../ui/status/Note.tsx'
import { LOAD_FAILURE } from '../media-widgets.tsx'
import { BatchMarkupDialog } from './batch-markup/BatchMarkupDialog.tsx'
import { BULK_ENABLINGS, enableDeliverableMedia } from './bulk-enabling.ts'
import { CatalogImportDialog } from './import/CatalogImportDialog.tsx'
import { useCatalogImport } from './import/use-catalog-import.ts'
import { MediaResourceRow } from './MediaResourceRow.tsx'
import { holdsDraft, type ResourceDraft } from './resource-draft.ts'
import { useResourceJournal, type SaveRecord } from './resource-journal.ts'
import { ResourceEditor } from './ResourceEditor.tsx'
import { NO_FILTERS, ResourceFilterBar, type ResourceFilters } from './ResourceFilterBar.tsx'
import { ResourceSaveNotice } from './ResourceSaveNotice.tsx'

type Dialog =
  | { name: 'editor'; resource?: AdminMediaResource; draft?: ResourceDraft }
  | { name: 'import' | 'markup' }

/** The platform's catalogue, with everything that changes it. */
export function MediaResourceTab() {
  const [filters, setFilters] = useState(NO_FILTERS)
  const [dialog, setDialog] = useState<Dialog>()
  const [isLookingUp, setLookingUp] = useState(false)
  /** As the editor was opened on it: the look-up can't find a medium whose new name never arrived. */
  const edited = useRef<AdminMediaResource>(undefined)
  const list = useResources(filters)
  const save = useResourceJournal(list.reload)
  const importer = useCatalogImport(list)
  const enabling = useAction([list])
  const closeDialog = () => setDialog(undefined)
  const isFresh = list.data !== undefined && !list.locked

  const lookUp = ({ name, category }: ResourceDraft) => {
    // Any other filter could hide the medium, and it would then be made a second time.
    setFilters({ ...NO_FILTERS, keyword: name, category })
    list.pager.onPageChange(1)
    list.reload()
    setLookingUp(true)
    closeDialog()
  }

  const endSave = ({ status, attempt: { resourceId, body: draft } }: SaveRecord) => {
    setLookingUp(false)
    // A refused save goes back to its form, with all that was typed.
    if (status === 'rejected') return
    const listed = list.data?.media.find(({ id, name, category }) =>
      resourceId === null ? name === draft.name && category === draft.category : id === resourceId,
    )
    const resource = listed ?? (edited.current?.id === resourceId ? edited.current : undefined)
    const isLost =
      status === 'pending' && (resource ? !holdsDraft(resource, draft) : resourceId === null)
    setDialog(isLost ? { name: 'editor', resource, draft } : undefined)
  }

  const sought = save.record?.attempt.body
  const lookUpFilters = { ...NO_FILTERS, keyword: sought?.name, category: sought?.category }
  const notice = (
    <ResourceSaveNotice
      save={save}
      lookedUp={isLookingUp && isFresh && JSON.stringify(filters) === JSON.stringify(lookUpFilters)}
      onLookUp={lookUp}
      onCleared={endSave}
    />
  )

  const enable = (bulk: (typeof BULK_ENABLINGS)[number]) =>
    enabling.run(
      '启用可投递媒体失败，请重试',
      // What one category got stays, also when the next one fails.
      (step) =>
        step((next) => enableDeliverableMedia(bulk, next, sessionSignal())).finally(list.reload),
      bulk.label,
    )

  const openImport = () => {
    importer.dismiss()
    setDialog({ name: 'import' })
  }

  return (
    <>
      <Note>
        媒体目录由平台自行维护，新增资源不会同步给供应商；启用后即可供用户获取人工投放报价。
      </Note>
      {dialog?.name !== 'editor' && (
        <>
          {notice}
          <InlineMessage text={save.error} ok={false} />
        </>
      )}
      <InlineMessage {...enabling.message} />
      <fieldset
        className="vyr-actions min-w-0"
        disabled={save.locked || list.locked}
        aria-label="目录操作"
      >
        {BULK_ENABLINGS.map((bulk) => (
          <Button
            key={bulk.label}
            busy={enabling.running === bulk.label}
            disabled={enabling.busy}
            onClick={() => void enable(bulk)}
          >
            {enabling.running === bulk.label ? '正在启用…' : bulk.label}
          </Button>
        ))}
        <span className="vyr-actions wide:ml-auto">
          <Button icon="upload" onClick={openImport}>
            导入价目表
          </Button>
          <Button onClick={openImport}>同步目录</Button>
          <Button onClick={() => setDialog({ name: 'markup' })}>批量差价</Button>
          <Button kind="primary" icon="plus" onClick={() => setDialog({ name: 'editor' })}>
            新增媒体
          </Button>
        </span>
      </fieldset>
      <Card>
        <div className="vyr-card-head">
          <ResourceFilterBar filters={filters} onChange={setFilters} />
          <Button
            kind="quiet"
            icon="refresh-cw"
            className="ml-auto"
            disabled={!isFresh && !list.error}
            onClick={list.reload}
          >
            刷新目录
          </Button>
        </div>
        {list.loading && <ListSkeleton label="加载中…" />}
        {list.error && <LoadFailure text={list.error} onRetry={list.reload} />}
        {list.data && !list.error && (
          <>
            {list.data.media.length === 0 && (
              <EmptyState icon="newspaper" text="暂无媒体资源，请添加真实可履约的媒体。" />
            )}
            <ul className="vyr-rows" aria-label="媒体资源列表">
              {list.data.media.map((resource) => (
                <MediaResourceRow
                  key={resource.id}
                  resource={resource}
                  locked={save.locked || list.locked}
                  onEdit={() => {
                    edited.current = resource
                    setDialog({ name: 'editor', resource })
                  }}
                />
              ))}
            </ul>
          </>
        )}
        <PagerBar label="媒体资源分页" {...list.pager} />
      </Card>
      {dialog?.name === 'editor' && (
        <ResourceEditor
          resource={dialog.resource}
          draft={dialog.draft}
          save={save}
          notice={notice}
          catalogue={list}
          onClose={closeDialog}
        />
      )}
      {dialog?.name === 'import' && (
        <CatalogImportDialog importer={importer} onClose={closeDialog} />
      )}
      {dialog?.name === 'markup' && (
        <BatchMarkupDialog
          scope={{ category: filters.category, area: filters.area, enabled: filters.enabled }}
          catalogue={list}
          onClose={closeDialog}
        />
      )}
    </>
  )
}

function useResources(filters: ResourceFilters) {
  return useServerPaging(
    JSON.stringify(filters),
    async ({ page, pageSize: limit }, signal) => {
      const query = { page, limit, ...filters }
      const reply = parseAdminCatalogPage(await OfficialMediaApi.resources(query, signal))
      ensure(
        reply.page === page &&
          reply.limit === limit &&
          reply.category === (filters.category || 'all'),
        '媒体目录分页结果不一致，请重试',
      )
      return reply
    },
    { failure: LOAD_FAILURE },
  )
}
