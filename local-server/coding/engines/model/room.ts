import type { ModelMessage } from '../../../models/model'
import { hasPictures, withNewestPictures, withoutPictures } from '../../../models/pictures'
import type { Excess } from '../../../models/refusals'
import {
  leaveOut,
  lengthOfMessages,
  type Way,
  withoutFirstQuestion,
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
  const excess = length > room ? length - room / 2 : 0
  return leaveOut(sent, excess, [withoutFirstResult], lengthOf) ?? sent
}

/** Once it is refused, the rest follows. Calls and answers stay as long as they can, so that a model knows what it did. */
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

/** @param over by how many characters it is too long, where that was refused */
export const WITHOUT: Readonly<Record<Excess, (sent: Sent, over: number) => Sent | null>> = {
  'older pictures': ({ said, steps }) => withSaid(steps, withNewestPictures(said)),
  'a picture': withoutAllPictures,
  room: (sent, over) => leaveOut(sent, over, WAYS, lengthOf),
  // Nothing can be done without them.
  tools: () => null,
  pictures: withoutAllPictures,
}

function withoutAllPictures({ said, steps }: Sent): Sent | null {
  const isSeen = [...said, ...steps].some((one) => one.role === 'user' && hasPictures(one))
  const seen = steps.map((one) => (one.role === 'user' ? withoutPictures(one) : one))
  return isSeen ? { said: said.map(withoutPictures), steps: seen } : null
}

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
