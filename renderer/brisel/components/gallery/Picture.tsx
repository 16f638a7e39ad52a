import { useState } from 'react'
import { useObjectUrl } from '../../../lib/use-object-url'
import { cx } from '../../../ui'
import './gallery.css'

interface PictureProps {
  readonly src: string
  readonly className?: string
}

/** The picture of an example. Where it can't be had, its place stays. */
export function Picture({ src, className }: PictureProps) {
  const address = useShownAddress(src)
  const [failed, setFailed] = useState('')
  return (
    <span className={cx('example-picture', className)}>
      {address && failed !== address && (
        <img src={address} alt="" onError={() => setFailed(address)} />
      )}
    </span>
  )
}

const isFromConsole = (src: string): boolean => src.startsWith('https:')

async function fetchPicture(src: string, signal: AbortSignal): Promise<Blob | null> {
  if (isFromConsole(src)) return null
  const response = await fetch(src, { cache: 'force-cache', signal })
  return response.ok ? response.blob() : null
}

/** The page takes pictures from the hosted console alone. From another one they come as data. */
function useShownAddress(src: string): string | null | undefined {
  const read = useObjectUrl(src, fetchPicture)
  return isFromConsole(src) ? src : read
}
