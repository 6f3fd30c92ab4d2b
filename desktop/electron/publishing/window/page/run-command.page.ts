import type { CommandCall, DocumentBinding, PageCommandEnvelope } from '../command-contract.ts'
import endArrival from './end-arrival.page.ts'
import { hostMarks, isLate } from './host-marks.ts'
import { dismissGuide, exceptionName, type PageFunction } from './page-functions.ts'

/** Runs one command, unless it comes too late, into another document, or after a person took over. */
export default async function runCommand(
  { name, input, deadline, binding, platformKey, keepAs }: CommandCall,
  makeFunction: () => PageFunction,
  dismiss?: PageFunction,
): Promise<PageCommandEnvelope> {
  if (keepAs) {
    Reflect.set(document, keepAs, (call: CommandCall) => runCommand(call, makeFunction, dismiss))
  }
  if (hostMarks().__vyrPublishingManualMode === true) return { manual: true }
  if (isLate(deadline)) return { expired: true }
  if (!holds(binding)) return { stale: true }
  if (dismiss) {
    dismissGuide(dismiss, platformKey)
    // A guide's button may lead elsewhere.
    if (!holds(binding)) return { stale: true }
  }
  try {
    const value = await makeFunction()(name, input)
    if (name === 'guard' && Reflect.get(Object(value), 'installed') === true) endArrival()
    return { value }
  } catch (error) {
    return { exception: exceptionName(error) }
  }
}

function holds(binding: DocumentBinding | undefined): boolean {
  if (!binding) return true
  return (
    location.href === binding.href && hostMarks().__vyrPublishingDocumentToken === binding.token
  )
}
