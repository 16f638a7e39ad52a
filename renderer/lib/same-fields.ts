import { useState } from 'react'

/** Whether two records hold the very same values. */
export function haveSameFields(one: object, other: object): boolean {
  const names = Object.keys(one)
  return (
    names.length === Object.keys(other).length &&
    names.every((name) => Object.is(Reflect.get(one, name), Reflect.get(other, name)))
  )
}

/** The same object for as long as it holds the same values. */
export function useSameRecord<Value extends object>(next: Value): Value {
  const [held, setHeld] = useState(next)
  const isSame = haveSameFields(held, next)
  if (!isSame) setHeld(next)
  return isSame ? held : next
}
