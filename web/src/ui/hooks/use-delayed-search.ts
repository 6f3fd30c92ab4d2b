import { useEffect, useState } from 'react'

interface DelayedSearch {
  /** What stands in the search box. */
  typed: string
  setTyped: (text: string) => void
  /** What to ask the service for: the trimmed text, once the typing has rested. */
  wanted: string
}

/** For a search that the service answers. A list that is filtered here follows every key. */
export function useDelayedSearch(delayMs: number): DelayedSearch {
  const [typed, setTyped] = useState('')
  const [wanted, setWanted] = useState('')

  useEffect(() => {
    const rest = setTimeout(() => setWanted(typed.trim()), delayMs)
    return () => clearTimeout(rest)
  }, [typed, delayMs])

  return { typed, setTyped, wanted }
}
