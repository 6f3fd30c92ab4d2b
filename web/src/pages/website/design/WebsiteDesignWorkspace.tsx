import { useState } from 'react'
import { Link } from 'react-router'
import { Button } from '../../../ui/controls/Button.tsx'
import { bringIntoView } from '../../../ui/focus/bring-into-view.ts'
import { Note } from '../../../ui/status/Note.tsx'
import { OvertakenNote } from '../shell/OvertakenNote.tsx'
import { GenerationCard } from './generation/GenerationCard.tsx'
import { CLOSED_GALLERY, TemplateGallery } from './generation/TemplateGallery.tsx'
import { useGenerationChoices } from './generation/use-generation-choices.ts'
import { generationSwatch } from './model/catalogue.ts'
import { PublicationHistory } from './studio/PublicationHistory.tsx'
import { Studio } from './studio/Studio.tsx'
import { useDesignWorkspace } from './use-design-workspace.ts'
import { useDesignWrites } from './use-design-writes.ts'
import './design.css'

/** Generates a design, edits its draft beside a live preview, and publishes what was seen. */
export function WebsiteDesignWorkspace({ onChanged }: { onChanged: () => void }) {
  const workspace = useDesignWorkspace()
  const writes = useDesignWrites(workspace, onChanged)
  const choices = useGenerationChoices()
  const [gallery, setGallery] = useState(CLOSED_GALLERY)
  const { reply, draft, error, notice } = workspace

  const openGallery = (style: string) => {
    const palette = draft?.palette ?? generationSwatch(style, choices.palette).palette
    setGallery({ ...gallery, open: true, style, palette, page: 'home' })
  }

  return (
    <div className="grid grid-cols-1 gap-4 *:scroll-mt-12" data-website-design>
      {error && (
        <Note
          key={error}
          ref={bringIntoView}
          tone={workspace.isOpen ? 'warning' : 'danger'}
          role="alert"
        >
          {error}
          {workspace.isUnread && (
            <Button small icon="refresh-cw" className="ml-3" onClick={workspace.reload}>
              重新读取
            </Button>
          )}
        </Note>
      )}
      {notice.text && (
        <Note ref={notice.reveal ? bringIntoView : undefined} role="status">
          {notice.text}
        </Note>
      )}
      {!reply.brandReady && (
        <Note tone="warning">
          品牌资料尚未填写。您可以先免费预览下方任意模板效果；正式生成前请先在{' '}
          <Link to="/brand-profile">品牌与联系方式</Link> 中补充真实企业名称。
        </Note>
      )}
      <OvertakenNote edit={workspace.edit} disabled={workspace.busy !== undefined} />
      <GenerationCard workspace={workspace} choices={choices} onOpenGallery={openGallery} />
      {draft && (
        <Studio workspace={workspace} draft={draft} writes={writes} onOpenGallery={openGallery} />
      )}
      {reply.revisions.length > 0 && (
        <PublicationHistory
          revisions={reply.revisions}
          disabled={workspace.unsettled}
          onRestore={(id) => void writes.restore(id)}
        />
      )}
      <TemplateGallery
        view={gallery}
        onChange={setGallery}
        workspace={workspace}
        choices={choices}
      />
      {workspace.dialog}
    </div>
  )
}
