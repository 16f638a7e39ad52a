import { useEffect, useEffectEvent } from 'react'
import { isWindowVisible } from '../../../lib/page/window-visibility'
import { workspace } from '../../state/store/frame'

/** Nobody else has to know how it stands with a new task. */
export const isCodeInView = (): boolean => isWindowVisible() && workspace.get() === 'code'

const AGAIN_MS = 5000

/** Tries something again and again for as long as it is of use and the person sees the workspace. */
export function useRetry(isOfUse: boolean, retry: () => unknown): void {
  const tryAgain = useEffectEvent(retry)
  useEffect(() => {
    if (!isOfUse) return
    const timer = setInterval(() => {
      if (isCodeInView()) void tryAgain()
    }, AGAIN_MS)
    return () => clearInterval(timer)
  }, [isOfUse])
}
