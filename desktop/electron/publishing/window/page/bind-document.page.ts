import type { DocumentBinding, PageCommandEnvelope } from '../command-contract.ts'
import { hostMarks, isLate, shows } from './host-marks.ts'

/** Answers the token of the document, which keeps the first one that it is offered. */
export default function bindDocument({
  token,
  href,
  deadline,
}: DocumentBinding & { deadline: number }): PageCommandEnvelope {
  if (isLate(deadline)) return { expired: true }
  if (!shows(href)) return { stale: true }
  return { value: (hostMarks().__vyrPublishingDocumentToken ??= token) }
}
