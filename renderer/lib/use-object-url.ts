import { useEffect, useState } from 'react'

type Found = Blob | null | undefined

/**
 * An address at which an image shows a file: undefined until it is there, null where it cannot be had.
 * @param load stays the same function for as long as it finds the same file
 */
export function useObjectUrl<Source>(
  source: Source,
  load: (source: Source, signal: AbortSignal) => Promise<Found> | Found,
): string | null | undefined {
  const [made, setMade] = useState<{ readonly source: Source; readonly url: string | null }>()
  useEffect(() => {
    const leaving = new AbortController()
    let url: string | null = null
    const show = (file: Found) => {
      if (leaving.signal.aborted) return
      url = file ? URL.createObjectURL(file) : null
      setMade({ source, url })
    }
    Promise.resolve(load(source, leaving.signal)).then(show, () => show(null))
    return () => {
      leaving.abort()
      if (url) URL.revokeObjectURL(url)
    }
  }, [source, load])
  // What belongs to an earlier source is gone already.
  return made?.source === source ? made?.url : undefined
}
