import { oneOf } from '#bridge/shapes.ts'
import { membersOf } from '../../../../core/foreign-data.ts'
import { words } from '../../shared/step-row.ts'

const isStage = oneOf(
  words(`
    unconfirmed control-unavailable invalid-attempt attempt-consumed attempt-mismatch
    document-changed control-changed attempt-ready already-selected legacy-control legacy-clicked
    open-target open-target-unavailable select-target select-target-unavailable open-click-failed
    select-click-failed guide-target guide-unavailable guide-changed guide-dispatched guide-pending
    guide-obscured guide-click-failed guide-timeout guide-absent guide-closed open-obscured
    select-obscured native-input-unavailable open-dispatched menu-pending menu-timeout option-ready
    awaiting-readback attempt-failed command-failed cancelled
  `),
)

/** How far an attempt at the declaration, or at the guide, has come. */
export interface AiDiagnostics {
  stage: string
  available: boolean
  attempted: boolean
  guideClicked: boolean
  openClicked: boolean
  selectClicked: boolean
}

/** A write never verifies itself. */
export type AiResult = AiDiagnostics & { verified: false }

export function sanitizeXiaohongshuAiDiagnostics(value: unknown): AiDiagnostics {
  const told = membersOf(value)
  return {
    stage: isStage(told.stage) ? told.stage : 'unconfirmed',
    available: told.available === true,
    attempted: told.attempted === true,
    guideClicked: told.guideClicked === true,
    openClicked: told.openClicked === true,
    selectClicked: told.selectClicked === true,
  }
}
