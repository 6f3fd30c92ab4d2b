/**
 * The platform's layout drops an image that takes more than ten seconds to load. So the page decodes
 * the draft's images once beforehand, and the layout waits until all of them are there.
 */
import { isWhole } from '#bridge/shapes.ts'
import { once } from '../shared/once.ts'
import type { StepRow } from '../shared/step-row.ts'
import { Steps, type Reply, type StageOptions, type StepWindow } from '../shared/steps.ts'
import { XHS_LAYOUT_LIMITS } from './layout-contract.ts'
import { previewCounts, type PreviewCounts, type PreviewRequest } from './preview-contract.ts'

const WARM_UP_MS = 90_000

type PreviewResult = { allowPublish: false } & (
  | { ready: true; loadedCount: number }
  | { ready: false; reason: string }
)

export type SourcePreviewPreloader = (
  request: PreviewRequest,
  options?: Pick<StageOptions, 'now' | 'deadline' | 'onDiagnostic'>,
) => Promise<PreviewResult>

/** A window has one batch: later calls get the first one's result. */
export function createXiaohongshuSourcePreviewPreloader(
  browser: StepWindow,
  { signal, pollMs }: Pick<StageOptions, 'signal' | 'pollMs'> = {},
): SourcePreviewPreloader {
  return once(async (request, { now = Date.now, deadline = Infinity, onDiagnostic } = {}) => {
    const { bindingId, imageKeys } = request
    const expectedCount = Array.isArray(imageKeys) ? imageKeys.length : 0
    if (typeof bindingId !== 'string' || !isWhole(expectedCount, 1, XHS_LAYOUT_LIMITS.images)) {
      return failure('source-previews-unconfirmed')
    }
    const steps = new Steps(
      browser,
      { signal, pollMs, now, onDiagnostic, deadline: Math.min(deadline, now() + WARM_UP_MS) },
      {
        defaultMs: WARM_UP_MS,
        timeoutReason: 'source-previews-timeout',
        toRow: (command, reply) => previewRow(command, reply, expectedCount),
      },
    )
    return warmUp(steps, request)
  })
}

async function warmUp(steps: Steps, request: PreviewRequest): Promise<PreviewResult> {
  const { bindingId, title, text } = request
  const imageKeys = [...request.imageKeys]
  const previewExactCanonical = request.previewExactCanonical === true

  async function read(command: string, input: object): Promise<PreviewCounts | string> {
    const counts = confirmedCounts(await steps.read(command, input), imageKeys.length)
    if (!steps.live()) return steps.reason()
    if (!counts) return 'source-previews-unconfirmed'
    return counts.failedCount > 0 ? 'source-previews-failed' : counts
  }

  const begin = { bindingId, title, text, imageKeys, previewExactCanonical }
  const begun = await read('source-previews-begin', begin)
  if (typeof begun === 'string') return failure(begun)

  let completeInRow = 0
  while (steps.live()) {
    const state = await read('source-previews-state', { bindingId })
    if (typeof state === 'string') return failure(state)
    completeInRow = state.complete ? completeInRow + 1 : 0
    if (completeInRow === 2) {
      return { ready: true, loadedCount: imageKeys.length, allowPublish: false }
    }
    await steps.pause(Math.min(steps.pollMs, steps.deadline - steps.now()))
  }
  return failure(steps.reason())
}

function confirmedCounts(reply: Reply, expectedCount: number): PreviewCounts | undefined {
  return reply.ready === true ? previewCounts(reply, expectedCount) : undefined
}

function previewRow(command: string, reply: Reply, expectedCount: number): StepRow {
  const row = { command, ready: reply.ready === true, allowPublish: false }
  const counts = confirmedCounts(reply, expectedCount)
  if (!counts) return { ...row, reason: 'source-previews-unconfirmed' }
  if (counts.complete) return { ...row, ...counts }
  const reason = counts.failedCount > 0 ? 'source-previews-failed' : 'source-previews-pending'
  return { ...row, ...counts, reason }
}

function failure(reason: string): PreviewResult {
  return { ready: false, reason, allowPublish: false }
}
