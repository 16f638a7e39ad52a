import { useState } from 'react'

/** Each call begins something anew, and answers how to find out whether it is still the latest. */
export function useLatest(): () => () => boolean {
  const [begin] = useState(() => {
    let count = 0
    return () => {
      count += 1
      const own = count
      return () => own === count
    }
  })
  return begin
}
