import { useEffect, useEffectEvent, useState } from 'react'

export interface Resource<T> {
  data?: T
  error: string
  loading: boolean
}

/**
 * Loads what `key` stands for, anew only when the key changes. The data of the former key is gone at
 * once and its late reply is dropped.
 */
export function useResource<T>(key: string, load: () => Promise<T>): Resource<T> {
  const [result, setResult] = useState<{ key: string; data?: T; error: string }>()
  const loadLatest = useEffectEvent(load)

  useEffect(() => {
    let wanted = true
    const settle = (outcome: { data?: T; error: string }) => {
      if (wanted) setResult({ key, ...outcome })
    }
    loadLatest().then(
      (data) => settle({ data, error: '' }),
      (failure: unknown) => settle({ error: failure instanceof Error ? failure.message : 'fail' }),
    )
    return () => {
      wanted = false
    }
  }, [key])

  if (result?.key !== key) return { error: '', loading: true }
  return { data: result.data, error: result.error, loading: false }
}

/**
 * Keeps what was loaded last while the same thing is loaded again, as after a write. Whoever shows
 * something else mounts anew.
 */
export function useSteadyResource<T>(key: string, load: () => Promise<T>): Resource<T> {
  const resource = useResource(key, load)
  const [last, setLast] = useState(resource)
  if (resource.loading) return { ...last, loading: true }
  if (last.data !== resource.data || last.error !== resource.error) setLast(resource)
  return resource
}
