import { hostMarks } from './host-marks.ts'

/** From now on no command runs in this document, and its page guard lets every click pass. */
export default function enterManualMode(): true {
  const marks = hostMarks()
  marks.__vyrPublishingRetained = true
  marks.__vyrPublishingManualMode = true
  return true
}
