import { createContext, useContext, useEffect, useMemo, useState } from 'react'
import type { DraftImageLoader } from '../../components/artifact/draft-images'

export const DocImageLoaderContext = createContext<DraftImageLoader | null>(null)

/** The address under which a picture can be drawn. None while it is fetched, or where that failed. */
export function useDocImageSrc(src: string): string | undefined {
  const loader = useContext(DocImageLoaderContext)
  const content = useMemo(() => loader?.(src), [loader, src])
  const [loaded, setLoaded] = useState<{ content: Promise<Blob>; address: string } | null>(null)
  useEffect(() => {
    let address: string | undefined
    let isGone = false
    content?.then(
      (blob) => {
        if (isGone) return
        address = URL.createObjectURL(blob)
        setLoaded({ content, address })
      },
      () => undefined,
    )
    return () => {
      isGone = true
      if (address) URL.revokeObjectURL(address)
    }
  }, [content])
  if (!content) return src
  return loaded?.content === content ? loaded.address : undefined
}
