import { hostMarks } from '../../../../publishing/window/page/host-marks.ts'

/** From now on this document's guards let the person's click pass, and no command runs in it. */
export default function releaseForPerson(): true {
  hostMarks().__vyrPublishingManualMode = true
  return true
}
