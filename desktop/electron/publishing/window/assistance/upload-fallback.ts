import { deadline } from '../../../core/timers.ts'
import type { CommandAnswer } from '../commands/command-runner.ts'
import type { UploadTrigger } from '../window-contract.ts'
import type { Advisor } from './advisor.ts'

const STAGE = 'locate-upload'
/** An upload dialog takes a moment to render. */
const RENDERING_MS = 1000
const RENDERING_POLL_MS = 100
/** With the wait above, this stays within the five seconds after which an upload is revoked. */
const DECISION_LIMIT_MS = 3000

/** After an `image` command that should have led to a file input or to its chooser. */
export async function findImageEntry(
  advisor: Advisor,
  input: CommandAnswer,
  answer: CommandAnswer,
): Promise<CommandAnswer | undefined> {
  const { openPicker, openEntry, uploadId } = input
  if (openPicker !== true || foundEntry(answer) || !advisor.session.canAttempt(STAGE)) {
    return undefined
  }
  const rendered = await repeatWhileRendering(advisor, input)
  if (rendered) return rendered

  const question = { signal: deadline(DECISION_LIMIT_MS) }
  const entry = await advisor.askForNode(STAGE, question)
  if (!entry) return undefined
  const { nodeId } = entry
  if (uploadId && (await advisor.inPage('tag-file-input', { nodeId, uploadId })).tagged === true) {
    entry.recordPendingGraduation({ healedCommand: 'image-file-input' })
    return { inserted: true, inputReady: true }
  }
  if (openEntry !== true || !(await advisor.clickPastOverlay(STAGE, entry, question))) {
    return undefined
  }
  entry.recordPendingGraduation({ healedCommand: 'image-trigger-button' })
  return { inserted: true, clicked: true }
}

/** Whether a chooser opens is for the caller to see. */
export async function clickUploadTrigger(advisor: Advisor): Promise<UploadTrigger> {
  if (!advisor.session.canAttempt(STAGE)) return { clicked: false, reason: 'unavailable' }
  const entry = await advisor.askForNode(STAGE)
  if (!entry || !(await advisor.clickPastOverlay(STAGE, entry))) {
    return { clicked: false, reason: 'target-unavailable' }
  }
  entry.recordPendingGraduation({ healedCommand: 'ai-upload-trigger' })
  return { clicked: true }
}

/** Some platforms don't click their entry, but tell the host where to. */
function foundEntry({ clicked, inputReady, target }: CommandAnswer): boolean {
  return clicked === true || inputReady === true || Boolean(target)
}

async function repeatWhileRendering(advisor: Advisor, input: CommandAnswer) {
  const end = Date.now() + RENDERING_MS
  while (Date.now() < end) {
    await advisor.pause(RENDERING_POLL_MS)
    const answer = await advisor.window.runner.run('image', input)
    if (foundEntry(answer)) return answer
  }
  return undefined
}
