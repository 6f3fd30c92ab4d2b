import { captureState, PROCESS_LIMITS, type AnswerProcess } from '../page-contract.ts'
import { distinctLinks } from './distinct-links.ts'

/** Gathers the process over the reads of one answer: engines fold their reasoning away at the end. */
export function mergeMonitorProcess(
  previous: AnswerProcess | undefined,
  current: AnswerProcess | undefined,
): AnswerProcess | undefined {
  if (!current) return previous
  if (!previous) return structuredClone(current)
  const hasShrunk = current.thinking.text.length < previous.thinking.text.length
  const steps = [...new Set([...previous.search.steps, ...current.search.steps])]
  const hasCutSteps =
    steps.length > PROCESS_LIMITS.steps ||
    [previous, current].some(({ search }) => search.state === 'partial')
  return {
    version: 1,
    thinking: hasShrunk ? { ...previous.thinking, state: 'partial' } : current.thinking,
    search: {
      state: captureState(steps, hasCutSteps),
      steps: steps.slice(0, PROCESS_LIMITS.steps),
    },
    references: distinctLinks([...previous.references, ...current.references]).slice(
      0,
      PROCESS_LIMITS.references,
    ),
  }
}
