/*
 * Joins the draft, its live preview and the editing panels on one screen. A single view state,
 * holding page, device and open modules, is shared by the stage and the panels: panels write to
 * the draft or the view, and the stage renders from both. The stage in turn supplies the token
 * that the header needs for publishing. A jump from the knowledge banner goes through the view
 * first and then to the page's elements.
 */
import { useRef, useState } from 'react'
import { classNames } from '../../../../ui/class-names.ts'
import { IconButton } from '../../../../ui/controls/Button.tsx'
import { Segment } from '../../../../ui/controls/Segment.tsx'
import { InlineMessage } from '../../../../ui/status/InlineMessage.tsx'
import { Note } from '../../../../ui/status/Note.tsx'
import { SiteFrame } from '../../preview/SiteFrame.tsx'
import { Pills } from '../choice-controls.tsx'
import type { WebsiteDesign } from '../model/design.ts'
import { affectedModules } from '../model/knowledge-freshness.ts'
import { ContentLayoutEditor } from '../panels/ContentLayoutEditor.tsx'
import { ModuleEditor } from '../panels/ModuleEditor.tsx'
import { StylePanel } from '../panels/StylePanel.tsx'
import type { DesignWorkspace } from '../use-design-workspace.ts'
import type { DesignWrites } from '../use-design-writes.ts'
import { KnowledgeBanner } from './KnowledgeBanner.tsx'
import { StudioHeader } from './StudioHeader.tsx'
import { useStage } from './use-stage.ts'
import { useStudioView } from './use-studio-view.ts'

const DEVICES = [
  { value: 'computer', label: '电脑' },
  { value: 'phone', label: '手机 390px' },
]
/** The module has to be drawn open before there is anything to scroll to. */
const LOCATE_DELAY_MS = 60

interface StudioProps {
  workspace: DesignWorkspace
  draft: WebsiteDesign
  writes: DesignWrites
  onOpenGallery: (style: string) => void
}

/** The working draft: its preview, and beside it the panels that change it. */
export function Studio({ workspace, draft, writes, onOpenGallery }: StudioProps) {
  const { reply, edit, locked } = workspace
  // Has to be the one instance for both stage and panels; with a second, an edit in a panel would
  // no longer move the preview to the edited place.
  const view = useStudioView(draft)
  const stage = useStage(workspace, draft, view)
  const [wide, setWide] = useState(false)
  const moduleEditor = useRef<HTMLDetailsElement>(null)
  // Just the names are needed, for the warning. Images without one are still counted and listed
  // under a placeholder.
  const blocked = reply.publishBlockedImages.map(({ name }) => name || '未命名')
  const affected = affectedModules(draft, reply)
  // The props that the three panels have in common, gathered to be spread into each.
  const panel = { workspace, draft, view }

  // Opens the fold, then selects page and module in the view, and touches the module's elements
  // last. A module on another page isn't in the document until React has rendered the new page, so
  // looking for its button right away would find nothing.
  const locateModule = (slug: string, index: number) => {
    const editor = moduleEditor.current
    // The fold's open state belongs to the native element and isn't passed as a prop, so it is set
    // directly. A module opened inside a closed fold would stay invisible.
    if (editor) editor.open = true
    view.openModule(slug, index)
    // The button is found by its data-module attribute, which carries the position on the page.
    // Focus is told not to scroll, because it would jump at once and spoil the smooth scrolling
    // that follows.
    setTimeout(() => {
      // By keyboard, stage and panels in between are some eighty stops.
      editor?.querySelector<HTMLElement>(`[data-module="${index}"]`)?.focus({ preventScroll: true })
      editor?.scrollIntoView({ behavior: 'smooth', block: 'nearest' })
    }, LOCATE_DELAY_MS)
  }

  const pages = draft.pages.map((page) => {
    // Pages are matched by identity, so affectedModules has to return the draft's own page
    // objects; with copies, no page would get its dot.
    const isAffected = affected.some((module) => module.page === page)
    return {
      value: page.slug,
      title: isAffected ? '该页面有 AI 模块关联的品牌知识库已更新' : undefined,
      label: (
        <>
          {page.title}
          {isAffected && <i className="size-1.5 rounded-full bg-warning" />}
        </>
      ),
    }
  })

  // An empty preview token means that what is on the stage can't be published, and so switches the
  // publish button off. Publishing also gets the stage's refresh function. The button for
  // reloading the preview is left out while there are edits, as these already cause a new
  // rendering by themselves.
  return (
    <section className="grid grid-cols-1 gap-3">
      <StudioHeader
        workspace={workspace}
        draft={draft}
        wide={wide}
        canPublish={stage.previewToken !== ''}
        onToggleWide={() => setWide(!wide)}
        onCompare={() => onOpenGallery(draft.style)}
        onSave={() => void writes.save()}
        onPublish={() => void writes.publish(stage.previewToken, stage.refresh)}
      />
      {blocked.length > 0 && (
        <Note tone="warning" role="status">
          {`有 ${blocked.length} 张配图已从相册移除（${blocked.join('、')}）。仍可预览与保存草稿；发布前请在下方改用当前相册图片或清空为仅文字，也可先在相册恢复原图。线上官网未改变。`}
        </Note>
      )}
      <KnowledgeBanner workspace={workspace} draft={draft} onLocate={locateModule} />
      <InlineMessage ok={false} text={stage.error} />
      <div className={classNames('vyr-design-bench', wide && 'is-wide')}>
        <div className="vyr-card vyr-design-stage">
          <div className="vyr-card-head gap-x-1.5 px-3 py-2">
            <Pills
              label="切换预览页面"
              options={pages}
              value={view.page?.slug ?? ''}
              onChange={view.setSlug}
            />
            <span className="flex-1" />
            {!edit.isEdited && (
              <IconButton
                icon="refresh-cw"
                label="刷新预览画面"
                title="重新加载最新内容预览"
                disabled={locked}
                onClick={stage.refresh}
              />
            )}
            <Segment
              label="切换预览设备尺寸"
              options={DEVICES}
              value={view.device}
              onChange={view.setDevice}
            />
          </div>
          <SiteFrame
            title="官网设计草稿预览"
            className="flex-1"
            document={stage.document}
            mobile={view.device === 'phone'}
            placeholder={stage.error ? '暂无预览内容' : '正在渲染实时预览画面…'}
          />
        </div>
        <div className="grid grid-cols-1 gap-3">
          <StylePanel {...panel} onCompare={() => onOpenGallery(draft.style)} />
          <ContentLayoutEditor {...panel} />
          <ModuleEditor {...panel} ref={moduleEditor} />
        </div>
      </div>
    </section>
  )
}
