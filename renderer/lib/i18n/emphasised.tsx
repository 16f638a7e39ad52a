import type { ReactNode } from 'react'

/** A sentence in which a name stands out, wherever a language puts it. */
export function emphasised(sentence: (name: string) => string, name: ReactNode): ReactNode {
  const [before, after] = sentence('\0').split('\0')
  return (
    <>
      {before}
      {name}
      {after}
    </>
  )
}
