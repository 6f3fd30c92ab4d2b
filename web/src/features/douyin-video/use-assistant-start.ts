import { isReviewChosen } from '../assistant/use-assistant-settings.ts'
import { usePublishingQueue } from '../publishing-queue/publishing-queue.tsx'
import { desktopBridge } from '../../session/bridge.ts'
import { isDesktopMode } from '../../session/runtime-mode.ts'
import { getSessionUser } from '../../session/session-store.ts'

/** This computer's publishing assistant, as far as videos need it. */
export function useAssistantStart() {
  const { state, busy, action } = usePublishingQueue()
  return {
    available: isDesktopMode() && desktopBridge()?.publishing?.queueStart !== undefined,
    idle: !state?.enabled && !state?.stopping,
    busy,
    /** Never fails: the queue's provider reports a refusal. */
    start: () =>
      action('queueStart', {
        mode:
          getSessionUser()?.manualPublishConfirm === true || isReviewChosen()
            ? 'review'
            : 'automatic',
        imagePolicy: 'require-images',
      }),
  }
}
