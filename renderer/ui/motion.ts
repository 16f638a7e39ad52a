import { useSyncExternalStore } from 'react'

const query = (): MediaQueryList | undefined =>
  typeof window === 'undefined'
    ? undefined
    : window.matchMedia?.('(prefers-reduced-motion: reduce)')

function subscribe(listener: () => void): () => void {
  const asked = query()
  asked?.addEventListener('change', listener)
  return () => asked?.removeEventListener('change', listener)
}

/** Whether the person asked for less motion, now and when they change their mind. */
export const usePrefersReducedMotion = (): boolean =>
  useSyncExternalStore(
    subscribe,
    () => query()?.matches ?? false,
    () => false,
  )
