import { useEffect, useEffectEvent, useState } from 'react'
import { PageFrame } from '../../../components/artifact/PageFrame'
import { PreviewWatermark } from '../../../components/artifact/PreviewWatermark'
import { useSession } from '../session'

interface PagePreviewProps {
  /** With another version of the page it is another address. */
  readonly url: string
  readonly title: string
}

/** A page that never ends loading is shown all the same. */
const PATIENCE_MS = 4000

/** The page that is shown stays until the next one can be seen, so that no change flashes. */
export function PagePreview({ url, title }: PagePreviewProps) {
  const { page, noteLoaded } = useSession()
  const [shown, setShown] = useState('')
  const reveal = useEffectEvent(() => setShown(url))
  useEffect(() => {
    const timer = setTimeout(reveal, PATIENCE_MS)
    // It tells its size as soon as its text is there, long before its last picture.
    const end = page.listen(({ type }) => {
      if (type === 'size') reveal()
    })
    return () => {
      clearTimeout(timer)
      end()
    }
  }, [page, url])
  return (
    <>
      {shown !== url && shown !== '' && (
        <PageFrame key={shown} url={shown} title={title} port={page} />
      )}
      <PageFrame
        key={url}
        url={url}
        title={title}
        port={page}
        onLoad={() => {
          setShown(url)
          noteLoaded()
        }}
      />
      {shown === '' && <PreviewWatermark />}
    </>
  )
}
