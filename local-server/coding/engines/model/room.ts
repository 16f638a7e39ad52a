import type { ModelMessage } from '../../../models/model'
import {
  leaveOut,
  lengthOfMessages,
  type Way,
  withoutFirstQuestion,
  withoutMiddle,
  withResults,
  withShorterQuestion,
  withShorterResults,
} from '../../../models/room'
import type { Words } from '../../../models/room'

/** What a model is sent while it works on a message. */
export interface Sent {
  /** Up to the message. */
  readonly said: readonly Words[]
  /** What it did since, and what was added. */
  readonly steps: readonly ModelMessage[]
}

const LEFT_OUT = '[Left out to make room. Ask again if you need it.]'
const KEPT = 100
/** The newest results are what the model works with. */
const NEWEST = 2

export const lengthOf = ({ said, steps }: Sent): number => lengthOfMessages([...said, ...steps])

/**
 * What tools said long ago goes before a server refuses it. It is done at once down to half: each change of
 * the beginning makes a server read everything anew.
 */
export function withinRoom(sent: Sent, room: number): Sent {
  const length = lengthOf(sent)
  if (length <= room) return sent
  const shorter = leaveOut(sent, length - room / 2, [withoutFirstResult], lengthOf)
  const capped = (text: string) => withoutMiddle(text, Math.floor(room / 4))
  return lengthOf(shorter) <= room
    ? shorter
    : { ...shorter, steps: shorter.steps.map((one) => withResults(one, capped)) }
}

/** Once it was refused, the rest follows. Calls and answers stay as long as they can, so that a model knows what it did. */
export const withoutSome = (sent: Sent, excess: number): Sent =>
  leaveOut(sent, excess, WAYS, lengthOf)

const WAYS: readonly Way<Sent>[] = [
  withoutFirstResult,
  ({ said, steps }, over) => withSaid(steps, withoutFirstQuestion(said, over)),
  withoutFirstStep,
  ({ said, steps }, over) => {
    const shorter = withShorterResults(steps, over)
    return shorter && { said, steps: shorter }
  },
  ({ said, steps }, over) => withSaid(steps, withShorterQuestion(said, over)),
]

const withSaid = (steps: Sent['steps'], said: Sent['said'] | null) => said && { said, steps }

function withoutFirstResult({ said, steps }: Sent): Sent | null {
  const old = steps.filter(({ role }) => role === 'tool').slice(0, -NEWEST)
  const isLong = (text: string) => text.length > KEPT * 2
  const first = old.find(
    (one) => one.role === 'tool' && one.results.some(({ text }) => isLong(text)),
  )
  const cut = (text: string) => (isLong(text) ? `${text.slice(0, KEPT)}\n${LEFT_OUT}` : text)
  return first
    ? { said, steps: steps.map((one) => (one === first ? withResults(one, cut) : one)) }
    : null
}

/** With its results, but never with what the person added. */
function withoutFirstStep({ said, steps }: Sent): Sent | null {
  const [, second] = steps.flatMap(({ role }, at) => (role === 'echo' ? [at] : []))
  return second === undefined
    ? null
    : { said, steps: steps.filter(({ role }, at) => at >= second || role === 'user') }
}
