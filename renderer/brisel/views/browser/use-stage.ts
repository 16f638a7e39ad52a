import { useEffect, useRef, useState, type RefObject } from 'react'
import { endAll } from '../../../lib/end-all'
import { observeSize } from '../../../lib/page/observe-size'
import { onEvent } from '../../../lib/page/on-event'
import { placePage } from './place-page'

interface Stage {
  readonly isClosed: boolean
  /** The page has too little room. */
  readonly isSqueezed: boolean
}

/**
 * Shows the page of a session on a stage for as long as its browser is open.
 * @param now `isOpen`: what the desktop told of it last, if anything. `canDraw`: nothing of the app's own lies
 * on the stage
 */
export function useStage(
  stage: RefObject<Element | null>,
  sessionId: string,
  { isOpen, canDraw }: { readonly isOpen: boolean | undefined; readonly canDraw: boolean },
): Stage {
  const [missingId, setMissingId] = useState<string | null>(null)
  const [isSqueezed, setIsSqueezed] = useState(false)
  const placement = useRef<ReturnType<typeof placePage> | null>(null)
  const mayDraw = useRef(canDraw)
  // A browser that opens again is there again.
  if (isOpen && missingId === sessionId) setMissingId(null)
  const isClosed = isOpen === false || (missingId === sessionId && !isOpen)

  useEffect(() => {
    mayDraw.current = canDraw
    placement.current?.update(canDraw)
  }, [canDraw])
  useEffect(() => {
    const element = stage.current
    if (isClosed || !element) return undefined
    const own = placePage({
      stage: element,
      sessionId,
      onMissing: () => setMissingId(sessionId),
      onSqueezed: setIsSqueezed,
    })
    placement.current = own
    const update = () => own.update(mayDraw.current)
    update()
    return endAll([
      observeSize(element, update),
      onEvent(window, 'resize', update),
      () => {
        placement.current = null
        setIsSqueezed(false)
        own.end()
      },
    ])
  }, [stage, sessionId, isClosed])
  return { isClosed, isSqueezed }
}
