import { actionTarget } from '../../../../kit/page/controls.ts'
import type { AttemptAnswer, AttemptTarget } from '../../source-commands.ts'
import type { GuideAttempt } from './attempt-slots.ts'
import type { ImageGuide } from './image-guide.ts'

export const ATTEMPT_FAILED: AttemptAnswer = { ...reached('attempt-failed'), available: false }

/** No step of an attempt verifies anything: that is left to later reads. */
export function reached(stage: string, facts?: Partial<AttemptAnswer>): AttemptAnswer {
  return { ready: true, available: true, verified: false, ...facts, stage }
}

export function refused(stage: string) {
  return { ready: false, available: false, verified: false, stage } as const
}

export function guideTarget(attempt: GuideAttempt, guide: ImageGuide | undefined): AttemptTarget {
  if (attempt.guideConsumed || !guide) return refused('guide-unavailable')
  return { ...actionTarget(guide.button, 'dismiss-image-guide', 'ai-guide'), stage: 'guide-target' }
}

/** The parts of the form that stood around the guide are still there. */
export function isFormInPlace({ guide }: GuideAttempt): boolean {
  return guide?.surroundings.every((part) => part.isConnected) ?? true
}
