import { useState } from 'react'
import { SaidOnce } from '../../../ui'

export interface News {
  /** Another one means that there is news. */
  readonly key: string
  readonly words: string
  /** It speaks for itself. */
  readonly isInView: boolean
}

/** Tells those who hear the page what has come since they last heard of it. */
export function SaidNews({ news }: { readonly news: readonly News[] }) {
  const keys = news.map(({ key }) => key).join('\n')
  const [seen, setSeen] = useState({ keys, said: '' })
  if (seen.keys !== keys) {
    const known = seen.keys.split('\n')
    const fresh = news.filter(({ key, isInView }) => !isInView && !known.includes(key))
    setSeen({ keys, said: fresh.map(({ words }) => words).join(' ') })
  }
  return (
    <output className="unseen">
      <SaidOnce key={seen.said} says={() => seen.said} />
    </output>
  )
}
