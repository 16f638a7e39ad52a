import { useState } from 'react'

/** What a value was last: a dialog still shows it while it leaves the screen. */
export function useLast<Value>(value: Value | null): Value | null {
  const [last, setLast] = useState(value)
  if (value !== null && value !== last) setLast(value)
  return value ?? last
}
