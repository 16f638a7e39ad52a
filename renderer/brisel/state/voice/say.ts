/** What the page tells the voice agent in a call. */
import { messageOf } from '../../../lib/message-of'
import * as instructions from '../../lib/voice/instructions'
import { redactPhoneNumbers, spokenAnswer } from '../../lib/voice/spoken-text'
import type { Talk } from './talk'

const MOST_CONTEXT = 1800
const MOST_SAID = 1500
const MOST_REASON = 300

let ids = 0

function tell(talk: Talk, kind: string, to: string | null, prefix: string, content: string) {
  ids += 1
  const event_id = `${prefix}_${Date.now().toString(36)}_${ids}`
  return talk.line.send({ type: `session.${kind}.append`, event_id, delegation_id: to, content })
}

/** It is said at once. Answers whether it has left. */
export const instruct = (talk: Talk, prefix: string, content: string): boolean =>
  tell(talk, 'instructions', null, prefix, content)

/** Answers a request that the voice agent has passed on. */
export const reply = (talk: Talk, prefix: string, delegationId: string, content: string): boolean =>
  tell(talk, 'commentary', delegationId, prefix, content)

/**
 * @param lastSaid before the agent hung up
 * @param context what the person is looking at
 */
export function openTalk(talk: Talk, lastSaid: string, context: string): void {
  const known = redactPhoneNumbers(context).slice(0, MOST_CONTEXT)
  if (known !== '') tell(talk, 'thinking', null, 'context', known)
  const opening = openingWords(talk, lastSaid, known !== '')
  if (opening) instruct(talk, 'greet', opening)
  for (const content of talk.waiting.splice(0)) instruct(talk, 'announce', content)
}

/** Who is in the middle of something needs no greeting. */
function openingWords({ kind, news }: Talk, lastSaid: string, hasContext: boolean): string {
  if (kind === 'preview') return instructions.SAMPLE
  if (kind === 'switch') return instructions.NEW_VOICE
  if (news) return instructions.callBackInstruction(news, lastSaid)
  return hasContext ? '' : instructions.GREETING
}

/** What came of a request, to be said aloud. It never fails. */
export const outcomeOf = (answer: Promise<string>): Promise<string> =>
  answer.then(
    (text) => spokenAnswer(text, MOST_SAID),
    (error: unknown) => {
      const reason = redactPhoneNumbers(messageOf(error)).slice(0, MOST_REASON)
      return `Vekko couldn't finish it: ${reason || 'something went wrong'}`
    },
  )
