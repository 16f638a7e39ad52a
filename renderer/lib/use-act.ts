import { useState } from 'react'
import { messageOf } from './message-of'

/** Something that a person starts: whether it still goes on, and what kept the last try from its end. */
export function useAct() {
  const [isBusy, setIsBusy] = useState(false)
  const [error, setError] = useState('')
  /**
   * Answers whether it was done.
   * @param fallback says that it was not, where the reason has no words of its own
   */
  const run = async (act: () => Promise<unknown>, fallback: string): Promise<boolean> => {
    setIsBusy(true)
    setError('')
    try {
      await act()
      return true
    } catch (failure) {
      setError(messageOf(failure, fallback))
      return false
    } finally {
      setIsBusy(false)
    }
  }
  return { isBusy, error, setError, run }
}
