import { useEffect, useState } from 'react'

/** True once the flag has been true for a while. */
export function useDelayedFlag(flag: boolean, delayMs: number): boolean {
  const [isLate, setIsLate] = useState(flag)
  if (!flag && isLate) setIsLate(false)
  useEffect(() => {
    if (!flag) return
    const timer = setTimeout(() => setIsLate(true), delayMs)
    return () => clearTimeout(timer)
  }, [flag, delayMs])
  return flag && isLate
}
