import { useEffect, useState } from 'react'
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

/** The page takes pictures from the hosted console alone. From another one they come as data. */
function useShownAddress(src: string): string {
  const isDirect = src.startsWith('https:')
  const [read, setRead] = useState('')
  useEffect(() => {
    if (isDirect) return undefined
    let address = ''
    let isGone = false
    const load = async () => {
      const response = await fetch(src, { cache: 'force-cache' }).catch(() => null)
      const blob = response?.ok ? await response.blob() : null
      if (!blob || isGone) return
      address = URL.createObjectURL(blob)
      setRead(address)
    }
    void load()
    return () => {
      isGone = true
      URL.revokeObjectURL(address)
    }
  }, [src, isDirect])
  return isDirect ? src : read
}
