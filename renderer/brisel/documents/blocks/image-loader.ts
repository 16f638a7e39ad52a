import { createContext, useContext, useMemo } from 'react'
import { useObjectUrl } from '../../../lib/use-object-url'
import type { DraftImageLoader } from '../../components/artifact/draft-images'

export const DocImageLoaderContext = createContext<DraftImageLoader | null>(null)

const itself = (content: ReturnType<DraftImageLoader>) => content

/** The address under which a picture can be drawn: undefined while it is fetched, null where that failed. */
export function useDocImageSrc(src: string): string | null | undefined {
  const loader = useContext(DocImageLoaderContext)
  const content = useMemo(() => loader?.(src), [loader, src])
  const address = useObjectUrl(content, itself)
  return content ? address : src
}
