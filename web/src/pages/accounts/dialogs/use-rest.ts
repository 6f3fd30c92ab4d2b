import { useEffect, useState } from 'react'
import type { Touched } from '../../../ui/hooks/use-action.ts'

const REST_MS = 1000

/**
 * What every write of a dialog touches besides: it stays locked for a second. The button that has opened
 * the dialog gets the focus back, where one Enter too many would open it again, and the next confirm it.
 */
export function useRest(): Touched {
  const [rest, setRest] = useState<object>()
  useEffect(() => {
    if (!rest) return
    const timer = setTimeout(() => setRest(undefined), REST_MS)
    return () => clearTimeout(timer)
  }, [rest])
  return { reload: () => setRest({}), locked: rest !== undefined }
}
