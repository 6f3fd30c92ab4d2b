import type { GuideDismissal } from '../observer-contract.ts'

const SETTLE_MS = 250
const MAX_CLICKS = 20

type GuidedDocument = Document & { __vyrPublishingGuideObserver?: MutationObserver }

/** Keeps dismissing guides in a window that was handed to the user. One observer per document. */
export default function observePublishingGuides(
  dismiss: (command: string, input: { platformKey: string }) => GuideDismissal,
  platformKey: string,
): void {
  const page: GuidedDocument = document
  if (page.__vyrPublishingGuideObserver) return

  let isScheduled = false
  let clicks = 0

  function schedule(): void {
    if (isScheduled || clicks >= MAX_CLICKS) return
    isScheduled = true
    setTimeout(run, SETTLE_MS)
  }

  function run(): void {
    isScheduled = false
    try {
      if (!dismiss('dismiss-guides', { platformKey }).dismissed) return
    } catch {
      // The guide stays, and the user closes it.
      return
    }
    clicks += 1
    schedule()
  }

  page.__vyrPublishingGuideObserver = new MutationObserver(schedule)
  page.__vyrPublishingGuideObserver.observe(page, {
    childList: true,
    subtree: true,
    attributeFilter: ['class', 'style', 'hidden', 'aria-hidden'],
  })
  schedule()
}
