import { useEffect, useState } from 'react'
import { copyText } from '../copy-text.ts'

interface Copied {
  text: string
  ok: boolean
}

/** Copies a text, and remembers how that went: a success for `shownMs`, a failure for `failureMs`. */
export function useCopied(shownMs: number, failureMs?: number) {
  const [copied, setCopied] = useState<Copied>()

  useEffect(() => {
    const delayMs = copied && (copied.ok ? shownMs : failureMs)
    if (delayMs === undefined) return
    const fading = setTimeout(() => setCopied(undefined), delayMs)
    return () => clearTimeout(fading)
  }, [copied, shownMs, failureMs])

  const copy = (text: string) => {
    setCopied(undefined)
    void copyText(text).then((ok) => setCopied({ text, ok }))
  }
  return { copied, copy, dismiss: () => setCopied(undefined) }
}
