/*
 * Decides what the preview shows: the saved page, or a rendering of the draft while it differs
 * from what is stored.
 */
import { loadSavedPreview } from '../../preview/saved-preview.ts'
import { useSitePage } from '../../preview/use-site-page.ts'
import { loadDraftPreview } from '../design-loaders.ts'
import type { WebsiteDesign } from '../model/design.ts'
import type { DesignWorkspace } from '../use-design-workspace.ts'
import type { StudioView } from './use-studio-view.ts'

const TYPING_PAUSE_MS = 180

/** The saved draft with the token that publishes it; while there are edits, those without one. */
export function useStage({ reply, edit }: DesignWorkspace, draft: WebsiteDesign, view: StudioView) {
  const { slug, openAt } = view
  const dirty = !edit.isStored
  // The key names what is rendered, so a change in it calls for a new load. Slug 'about' at
  // version 7 and revision 3 gives ["about",[7,3]]; with edits the whole draft is in the key. The
  // delay keeps fast typing from requesting a rendering per keystroke.
  const preview = useSitePage({
    key: JSON.stringify([slug, dirty ? draft : [reply.version, reply.publishedRevision]]),
    load: async (signal) => {
      // The empty token is what keeps an unsaved draft from being published.
      if (dirty) return { ...(await loadDraftPreview(draft, slug, signal)), previewToken: '' }
      const page = slug === 'home' ? slug : `pages/${slug}`
      const { html, previewToken } = await loadSavedPreview(page, signal)
      return { html, previewToken }
    },
    failure: dirty ? '实时草稿预览失败' : '预览加载失败',
    delayMs: dirty ? TYPING_PAUSE_MS : 0,
    openAt,
  })

  // If rendering an edit fails, the last document stays visible; a failed load of the saved draft
  // clears the stage. The token comes from the current result, not the last one, so it can't
  // belong to an earlier state.
  return {
    document: preview.error && !dirty ? undefined : preview.last?.document,
    previewToken: preview.current?.reply.previewToken ?? '',
    error: preview.error,
    refresh: preview.reload,
  }
}
