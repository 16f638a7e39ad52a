/*
 * Follows a busy flag: 'saving' while it is set, 'saved' for 1800 ms once it falls without a
 * failure, then null. The fall is noticed during render, by comparing with the last value seen.
 */
import { useEffect, useState } from 'react'

export type SavedFlash = 'saving' | 'saved' | null
const SAVED_FLASH_MS = 1800

/** Says for a moment that something was saved, and nothing when it failed. */
export function useSavedFlash(busy: boolean, failed = false): SavedFlash {
  const [wasBusy, setWasBusy] = useState(busy)
  const [isSaved, setIsSaved] = useState(false)
  if (busy !== wasBusy) {
    setWasBusy(busy)
    setIsSaved(!busy && !failed)
  } else if (failed && isSaved) {
    // A failure may be told only after busy has fallen; it takes the flash back.
    setIsSaved(false)
  }
  useEffect(() => {
    if (!isSaved) return
    const timer = setTimeout(() => setIsSaved(false), SAVED_FLASH_MS)
    return () => clearTimeout(timer)
  }, [isSaved])
  if (busy) return 'saving'
  return isSaved ? 'saved' : null
}
