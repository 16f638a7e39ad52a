import { BridgeError } from '../../shared/browser/contract'
import type { Off, View } from '../../shell/types'

/** Raises the failure when the work takes longer. The work itself goes on, and what comes of it is dropped. */
export async function within<T>(work: Promise<T>, ms: number, failure: () => Error): Promise<T> {
  let timer: NodeJS.Timeout | undefined
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(failure()), ms)
  })
  try {
    return await Promise.race([work, limit])
  } finally {
    clearTimeout(timer)
  }
}

export const takenOver = () =>
  new BridgeError('human_in_control', 'The person took over the browser.')

/** Fails as soon as the person takes over. A page that loads goes on loading. */
export async function unlessTakenOver<T>(signal: AbortSignal, work: () => Promise<T>): Promise<T> {
  if (signal.aborted) throw takenOver()
  let stop: () => void = () => undefined
  const end = new Promise<never>((_, reject) => {
    stop = () => reject(takenOver())
    signal.addEventListener('abort', stop, { once: true })
  })
  try {
    return await Promise.race([work(), end])
  } finally {
    signal.removeEventListener('abort', stop)
  }
}

/** Fails once the page's process has ended: what was asked of it is never answered. */
export async function unlessGone<T>(view: View, work: () => Promise<T>): Promise<T> {
  const left = () => new Error('The page has lost its context')
  if (view.gone) throw left()
  let off: Off = () => undefined
  const end = new Promise<never>((_, reject) => {
    off = view.onGone(() => reject(left()))
  })
  try {
    return await Promise.race([work(), end])
  } finally {
    off()
  }
}
