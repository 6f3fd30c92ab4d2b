import { useState } from 'react'
import type { Step } from '../../../session/session-scope.ts'
import { useResource, type Resource, type ResourceOptions } from '../../../ui/hooks/use-resource.ts'

/**
 * Runs one write of the page at a time, reports how it ended and advances `tick` after a success.
 * It never fails: false means that the write failed, or that another one was running.
 */
export type SaveRunner = (write: (step: Step) => Promise<unknown>) => Promise<boolean>

export interface PanelProps {
  /** Grows whenever something of the website was written. */
  tick: number
  /** A write of the page is running, maybe that of a tab which was left: `onSaved` takes no other. */
  busy: boolean
  onSaved: SaveRunner
}

export interface TickedResource<T> extends Resource<T> {
  /** It is being read, or that failed: nothing may be written on top of it. */
  unavailable: boolean
}

/** Reads again with every `tick`. What was read stays on screen meanwhile, so that nothing jumps. */
export function useTickedResource<T>(
  key: string,
  tick: number,
  load: (signal: AbortSignal) => Promise<T>,
  options?: ResourceOptions<T>,
): TickedResource<T> {
  const resource = useResource(key, load, options)
  const [seen, setSeen] = useState(tick)
  if (seen !== tick) {
    setSeen(tick)
    resource.reload()
  }
  return { ...resource, unavailable: resource.reading || resource.error !== '' }
}
