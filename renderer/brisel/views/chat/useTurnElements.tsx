import { useMemo, useState } from 'react'
import type { DisplayMessage } from '../../lib/turn/types'
import { MessageRow } from './MessageRow'
import { liveRow, type TranscriptRow } from './message-rows'

const Rows = ({ rows }: { readonly rows: readonly TranscriptRow[] }) =>
  rows.map((row) => <MessageRow key={row.key} row={row} />)

/** Elements in which answers stand that streamed here, by the keys of their rows. */
interface TurnPlaces {
  readonly isLive: boolean
  readonly count: number
  readonly taken: ReadonlyMap<string, string>
}

/**
 * The rows with the live one. When its turn ends, the stored answer takes the element in which it
 * streamed: nothing is drawn anew, and what the person opened or selected stays so.
 */
export function useTurnElements(rows: readonly TranscriptRow[], live: DisplayMessage | null) {
  const [places, setPlaces] = useState<TurnPlaces>({ isLive: false, count: 0, taken: new Map() })
  const { isLive, count, taken } = places
  const livePlace = `live-${count}`
  if (live && !isLive) setPlaces({ isLive: true, count: count + 1, taken })
  if (!live && isLive) {
    const answer = rows.findLast(({ kind }) => kind === 'answer' || kind === 'user')
    const next = answer?.kind === 'answer' ? new Map(taken).set(answer.key, livePlace) : taken
    setPlaces({ isLive: false, count, taken: next })
  }
  // What was there when the task was opened lies apart, so that a frame of an answer passes it by.
  const [opened] = useState(() => new Set(rows.map(({ key }) => key)))
  const own = useMemo(() => rows.findLastIndex(({ key }) => opened.has(key)) + 1, [rows, opened])
  const settled = useMemo(
    () =>
      rows.slice(own).map((row) => <MessageRow key={taken.get(row.key) ?? row.key} row={row} />),
    [rows, own, taken],
  )
  const before = useMemo(() => <Rows rows={rows.slice(0, own)} />, [rows, own])
  return (
    <>
      {before}
      {live ? [...settled, <MessageRow key={livePlace} row={liveRow(live)} />] : settled}
    </>
  )
}
