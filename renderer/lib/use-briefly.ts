import { useCallback, useEffect, useRef, useState } from 'react'

/** A value that can be shown for a while. Without a time it stays. */
export function useBriefly<Value>(
  rest: Value,
): readonly [Value, (value: Value, forMs?: number) => void] {
  const atRest = useRef(rest)
  const [shown, setShown] = useState(rest)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  const show = useCallback((value: Value, forMs?: number) => {
    clearTimeout(timer.current)
    setShown(value)
    if (forMs !== undefined) timer.current = setTimeout(() => setShown(atRest.current), forMs)
  }, [])
  return [shown, show]
}
