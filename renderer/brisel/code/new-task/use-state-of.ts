import { useState } from 'react'

/** State that begins anew whenever it is about something else. */
export function useStateOf<Value>(subject: string, initial: Value) {
  const [held, setHeld] = useState({ subject, value: initial })
  const isCurrent = held.subject === subject
  if (!isCurrent) setHeld({ subject, value: initial })
  // Whoever answers late speaks of what is gone.
  const change = (value: Value) =>
    setHeld((before) => (before.subject === subject ? { subject, value } : before))
  return [isCurrent ? held.value : initial, change] as const
}
