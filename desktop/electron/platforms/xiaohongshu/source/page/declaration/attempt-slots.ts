/** A document has one attempt of each kind, and keeps it: a step that comes twice is refused. */
import { documentMarks } from '../../../../kit/page/page-basics.ts'
import type { DeclarationControl } from './declaration-control.ts'
import type { ImageGuide } from './image-guide.ts'

export interface GuideAttempt {
  attemptNonce: string
  href: string
  /** As it stood when the attempt began. */
  guide: ImageGuide | undefined
  guideConsumed: boolean
}

export interface DeclarationAttempt extends GuideAttempt {
  control: DeclarationControl
  phase:
    | 'legacy'
    | 'legacy-complete'
    | 'opening'
    | 'menu'
    | 'selected'
    | 'observed'
    | 'confirmed'
    | 'failed'
}

export const attemptSlots = () =>
  documentMarks<{
    __vyrXhsAiDeclaration: DeclarationAttempt
    __vyrXhsGuideDismissal: GuideAttempt
  }>()
