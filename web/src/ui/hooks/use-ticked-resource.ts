import { useState } from 'react'
import { useResource, type Resource, type ResourceOptions } from './use-resource.ts'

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
