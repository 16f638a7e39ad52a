import { useMemo, useState } from 'react'
import type { DisplayMessage } from '../../lib/turn/types'
import { MessageRow } from './MessageRow'
import { type AnswerRow, liveRow, type TranscriptRow, type UserRow } from './message-rows'

const Rows = ({ rows }: { readonly rows: readonly TranscriptRow[] }) =>
  rows.map((row) => <MessageRow key={row.key} row={row} />)

/** Elements in which answers stand that streamed here, by the keys of their rows. */
interface TurnPlaces {
  readonly isLive: boolean
  /** What stood last when the turn began. */
  readonly before: AnswerRow | undefined
  readonly count: number
  readonly taken: ReadonlyMap<string, string>
}

/**
 * Elements of messages that were sent here, by the keys that their rows have since the server named
 * them. In an element of its own, a press that had just begun would be lost.
 */
function usePromptPlaces(rows: readonly TranscriptRow[]): ReadonlyMap<string, string> {
  const prompt = rows.findLast((row): row is UserRow => row.kind === 'user')
  const [last, setLast] = useState({ prompt, places: new Map<string, string>() })
  if (prompt && prompt.key !== last.prompt?.key) {
    const places = new Map(last.places)
    if (last.prompt && isNamed(last.prompt, prompt))
      places.set(prompt.key, places.get(last.prompt.key) ?? last.prompt.key)
    setLast({ prompt, places })
  }
  return last.places
}

const lastAnswer = (rows: readonly TranscriptRow[]): AnswerRow | undefined => {
  const last = rows.findLast(({ kind }) => kind === 'answer' || kind === 'user')
  return last?.kind === 'answer' ? last : undefined
}

/** A turn can end without words of its own. The answer before it keeps its element then. */
const isSameAnswer = (one: AnswerRow, other: AnswerRow | undefined): boolean =>
  one.key === other?.key && one.message.content === other.message.content

const isNamed = ({ message: before }: UserRow, { message: now }: UserRow): boolean =>
  !before.id && Boolean(now.id) && before.content === now.content

/**
 * The rows with the live one. When its turn ends, the stored answer takes the element in which it
 * streamed: nothing is drawn anew, and what the person opened or selected stays so.
 */
export function useTurnElements(rows: readonly TranscriptRow[], live: DisplayMessage | null) {
  const [places, setPlaces] = useState<TurnPlaces>({
    isLive: false,
    before: undefined,
    count: 0,
    taken: new Map(),
  })
  const { isLive, before: earlier, count, taken } = places
  const prompts = usePromptPlaces(rows)
  const livePlace = `live-${count}`
  if (live && !isLive) {
    setPlaces({ isLive: true, before: lastAnswer(rows), count: count + 1, taken })
  }
  if (!live && isLive) {
    const answer = lastAnswer(rows)
    const isNew = answer && !isSameAnswer(answer, earlier)
    const next = isNew ? new Map(taken).set(answer.key, livePlace) : taken
    setPlaces({ isLive: false, before: undefined, count, taken: next })
  }
  // What was there when the task was opened lies apart, so that a frame of an answer passes it by.
  const [opened] = useState(
    () =>
      new Set(rows.filter((row) => row.kind !== 'user' || row.message.id).map(({ key }) => key)),
  )
  const own = useMemo(() => rows.findLastIndex(({ key }) => opened.has(key)) + 1, [rows, opened])
  const settled = useMemo(
    () =>
      rows.slice(own).map((row) => {
        const place = taken.get(row.key) ?? prompts.get(row.key)
        return <MessageRow key={place ?? row.key} row={row} />
      }),
    [rows, own, taken, prompts],
  )
  const before = useMemo(() => <Rows rows={rows.slice(0, own)} />, [rows, own])
  return (
    <>
      {before}
      {live ? [...settled, <MessageRow key={livePlace} row={liveRow(live)} />] : settled}
    </>
  )
}
