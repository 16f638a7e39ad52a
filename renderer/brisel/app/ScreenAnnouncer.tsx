import { useEffect, useState } from 'react'
import { useStore } from '../../lib/store'
import { codeNavigation } from '../code/data/navigation'
import { workspace } from '../state/store/frame'
import { selection } from '../state/store/selection'

/** Until then a screen has loaded, and has taken the focus if it wants it. */
const SETTLED_AFTER_MS = 400

/** Tells those who hear the page which screen came, unless the focus went there and says so itself. */
export function ScreenAnnouncer() {
  const { route } = useStore(selection)
  const shown = useStore(workspace)
  const codePlace = useStore(codeNavigation)
  const [title, setTitle] = useState('')
  useEffect(() => {
    const timer = setTimeout(() => {
      const screen = document.querySelector('main:not([hidden])')
      if (screen?.contains(document.activeElement)) return
      setTitle(screen?.querySelector('h1')?.textContent ?? '')
    }, SETTLED_AFTER_MS)
    return () => {
      clearTimeout(timer)
      setTitle('')
    }
  }, [route, shown, codePlace])
  return <output className="unseen">{title}</output>
}
