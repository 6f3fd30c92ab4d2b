/** Doubao's page shows itself before its scripts have taken over, and then rebuilds parts of it. */
import { only } from '../../../../page/elements.ts'
import type { MonitorRuntime, PageState } from '../../../page-contract.ts'
import { isEnabled, isPresent, queryAll, twoFrames, wait } from '../../../page/chat-page.ts'
import { failWithoutComposer, isTextField, selectAll } from '../../../page/controls/composer.ts'
import { dismissReminders } from './doubao-reminders.ts'

const HYDRATION_LIMIT_MS = 12_000
const STABLE_MS = 500

export async function awaitHydration(
  first: PageState,
  inspect: () => PageState,
  runtime: MonitorRuntime,
): Promise<PageState> {
  const isWalled = ({ loginRequired, challenge }: PageState) => loginRequired || challenge
  let page = !isWalled(first) && dismissReminders(isPresent) ? inspect() : first
  const timeLeft = countdown(runtime)
  while (timeLeft() > 0 && !isWalled(page) && !(page.identity && page.composer)) {
    dismissReminders(isPresent)
    await wait(Math.min(200, timeLeft()))
    page = inspect()
  }
  return page
}

interface Candidate {
  composer: HTMLElement
  content: string
  since: number
}

/** Completes once one single composer has kept its content and the focus for a while. */
export async function focusStableComposer(runtime: MonitorRuntime): Promise<void> {
  const timeLeft = countdown(runtime)
  let candidate: Candidate | undefined
  while (timeLeft() > 0) {
    const composer = only(queryAll(runtime.selectors.composer).filter(isUsable))
    composer?.focus()
    if (!composer) {
      dismissReminders(isUsable)
      candidate = undefined
    } else if (candidate?.composer !== composer || !isUnchanged(candidate)) {
      candidate = { composer, content: contentOf(composer), since: Date.now() }
    } else if (Date.now() - candidate.since >= STABLE_MS) {
      selectAll(composer)
      await twoFrames()
      if (isUsable(composer) && isUnchanged(candidate)) return
      candidate = undefined
    }
    await wait(Math.min(100, timeLeft()))
  }
  failWithoutComposer()
}

function isUsable(element: Element): boolean {
  return isPresent(element, { opacity: false }) && isEnabled(element)
}

function isUnchanged({ composer, content }: Candidate): boolean {
  return document.activeElement === composer && contentOf(composer) === content
}

function contentOf(composer: HTMLElement): string {
  return isTextField(composer) ? composer.value : composer.innerHTML
}

function countdown({ timing }: MonitorRuntime): () => number {
  const deadline = Date.now() + Math.min(HYDRATION_LIMIT_MS, timing.readyMs)
  return () => deadline - Date.now()
}
