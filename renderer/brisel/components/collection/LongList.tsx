import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState, type ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { observeSize } from '../../../lib/page/observe-size'
import { endAll } from '../../../lib/end-all'
import { onEvent } from '../../../lib/page/on-event'
import { cx } from '../../../ui'

/** Lists up to this length are drawn whole. */
const SHORT = 30
/** Drawn ahead of the edges of the window, in pixels. */
const AHEAD = 400
/** About so many items come and go at once. */
const STEP = 8

/** The items near what can be seen. */
interface Near {
  readonly from: number
  readonly to: number
  readonly perLine: number
  /** The height of a line, with the gap below it. */
  readonly line: number
}

/** Until the list has been measured. */
const FIRST: Near = { from: 0, to: 24, perLine: 1, line: 60 }

interface Lines {
  readonly perLine: number
  readonly line: number
}

/** How the items stand that are drawn now. */
function readLines(list: HTMLElement, known: Near): Lines {
  const tops = [...list.children].map((item) => (item as HTMLElement).offsetTop)
  const [top = 0] = tops
  const second = tops.findIndex((one) => one > top)
  if (second < 0) return known
  const lines = Math.ceil(tops.length / second)
  return { perLine: second, line: ((tops.at(-1) ?? top) - top) / (lines - 1) }
}

function findNear(list: HTMLElement, known: Near): Near {
  const box = list.getBoundingClientRect()
  // A list that is hidden tells nothing.
  if (box.width === 0) return known
  const { perLine, line } = readLines(list, known)
  const lines = Math.ceil(STEP / perLine)
  const stepAt = (y: number) => Math.max(0, Math.floor((y - box.top) / line / lines))
  const from = stepAt(-AHEAD) * lines * perLine
  const to = (stepAt(window.innerHeight + AHEAD) + 1) * lines * perLine
  return { from, to, perLine, line }
}

const isSame = (one: Near, other: Near): boolean =>
  one.from === other.from &&
  one.to === other.to &&
  one.perLine === other.perLine &&
  Math.abs(one.line - other.line) < 0.5

interface LongListProps<Item> {
  readonly items: readonly Item[]
  readonly className?: string
  /** Draws an item, with its `key`. */
  readonly children: (item: Item) => ReactNode
}

/** Draws only what is near the window, so that thousands are as quick as fifty. */
export function LongList<Item>({ items, className, children }: LongListProps<Item>) {
  const list = useRef<HTMLDivElement>(null)
  const [near, setNear] = useState(FIRST)
  const isLong = items.length > SHORT
  const measure = useEffectEvent(() => {
    const next = list.current ? findNear(list.current, near) : near
    if (!isSame(near, next)) setNear(next)
  })
  useLayoutEffect(() => {
    if (isLong) measure()
  }, [isLong, items.length])
  useEffect(() => {
    const box = list.current
    if (!isLong || !box) return
    // In the frame of the scrolling itself: nobody sees a gap.
    const follow = () => flushSync(() => measure())
    return endAll([
      onEvent(window, 'scroll', follow, { capture: true, passive: true }),
      observeSize(box, () => measure()),
    ])
  }, [isLong])

  const start = isLong && near.from < items.length ? near.from : 0
  const end = isLong ? Math.min(start + near.to - near.from, items.length) : items.length
  const room = (count: number) => Math.ceil(count / near.perLine) * near.line
  return (
    <div
      ref={list}
      className={cx('long-list', className)}
      style={{ paddingTop: room(start), paddingBottom: room(items.length - end) }}
    >
      {items.slice(start, end).map(children)}
    </div>
  )
}
