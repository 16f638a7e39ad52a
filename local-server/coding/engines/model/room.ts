import type { ModelMessage } from '../../../models/model'
import { shortened } from '../../../workbench/tools/command'

const LEFT_OUT = '[Left out to make room. Ask again if you need it.]'
const KEPT = 100
/** The newest results are what the model works with. */
const NEWEST = 2

const lengthOf = (messages: readonly ModelMessage[]) => JSON.stringify(messages).length

/**
 * What tools said long ago goes first. Calls and answers stay, so that a model knows what it did. It
 * is done at once down to half: each change of the beginning makes a server read everything anew.
 */
export function withinRoom(
  messages: readonly ModelMessage[],
  room: number,
): readonly ModelMessage[] {
  if (lengthOf(messages) <= room) return messages
  const old = messages.filter(({ role }) => role === 'tool').slice(0, -NEWEST)
  let shorter = messages
  for (const message of old) {
    if (lengthOf(shorter) <= room / 2) return shorter
    const next = withResults(message, (text) => (text.length > KEPT * 2 ? cut(text) : text))
    shorter = shorter.map((one) => (one === message ? next : one))
  }
  if (lengthOf(shorter) <= room) return shorter
  return shorter.map((one) => withResults(one, (text) => shortened(text, Math.floor(room / 4))))
}

const cut = (text: string) => `${text.slice(0, KEPT)}\n${LEFT_OUT}`

const withResults = (message: ModelMessage, change: (text: string) => string): ModelMessage =>
  message.role === 'tool'
    ? {
        ...message,
        results: message.results.map((result) => ({ ...result, text: change(result.text) })),
      }
    : message
