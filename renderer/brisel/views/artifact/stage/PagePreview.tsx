import { useState } from 'react'
import { PageFrame } from '../../../components/artifact/PageFrame'
import { PreviewWatermark } from '../../../components/artifact/PreviewWatermark'
import { useSession } from '../session'

interface PagePreviewProps {
  readonly url: string
  readonly title: string
}

/** A page is hidden until it is there, so that nothing half drawn flashes. */
export function PagePreview({ url, title }: PagePreviewProps) {
  const { page } = useSession()
  const [shown, setShown] = useState('')
  return (
    <>
      <PageFrame url={url} title={title} port={page} onLoad={() => setShown(url)} />
      {shown === '' && <PreviewWatermark />}
    </>
  )
}
