import { isRefusedWith } from '../../../api/replies.ts'
import { WebsiteDesignApi } from '../../../api/website-design.ts'
import type { Step } from '../../../session/session-scope.ts'
import { sendOrFind } from '../shell/send-or-find.ts'
import { loadSavedPreview } from './saved-preview.ts'

interface Publication {
  previewToken: string
  idempotencyKey: string
  /** What would go live is no longer what the preview showed. */
  onOutdated: () => void
}

export async function publishPreview(
  step: Step,
  { previewToken, idempotencyKey, onOutdated }: Publication,
): Promise<void> {
  try {
    await sendOrFind(
      step,
      () => WebsiteDesignApi.publish(previewToken, idempotencyKey),
      async () => (await loadSavedPreview('home')).pendingChanges === false,
    )
  } catch (error) {
    if (isRefusedWith(error, 'WEBSITE_PREVIEW_CHANGED')) onOutdated()
    throw error
  }
}
