import { useEffect, useState } from 'react'

/** An address under which a chosen or fetched file can be shown, for as long as it is shown. */
export function useObjectUrl(file: Blob | undefined): string | undefined {
  const [made, setMade] = useState<{ file: Blob; url: string }>()

  useEffect(() => {
    if (!file) return
    const url = URL.createObjectURL(file)
    setMade({ file, url })
    return () => {
      URL.revokeObjectURL(url)
      setMade(undefined)
    }
  }, [file])

  return made?.file === file ? made?.url : undefined
}
