/**
 * The hosted service's voice, for practice. It hears that somebody speaks, but not what: the words come from
 * a list.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { asText } from '../../../shared/json'
import { oneAtATime } from '../../../shared/queues'
import type { Speak } from '../../speak'
import type { Line } from './peer'
import { RATE } from './sound'

const WORD_MS = 40
const MOST_KEPT = 20

const DICTATED = [
  'This is practice dictation, which hears that you speak, but not what you say.',
  'Write a report on what flour cost this year.',
]
const REQUESTED = [
  'This request comes from a practice call: write a report on flour prices.',
  'What are you working on?',
  "That's all, thank you. Bye.",
]
const HELLO = "Hi! I'm a practice voice. I hear that you speak, but not what you say."
const GOODBYE = /\bbye\b/i
const TAKES_LEAVE = /^The user (?:muted you|is ending)/
const LEAVE = 'Talk to you soon!'
const NEWS_OF_CALL = /(?:The result|What he needs): ([^]+)$/

export interface Wishes {
  /** What the next phrases are taken for. After them nobody says anything. */
  readonly says: readonly string[] | null
  readonly delayMs: number
  /** Why no session can be had. */
  readonly refusal: string
}
const NONE: Wishes = { says: null, delayMs: 0, refusal: '' }

export function createPracticeVoice() {
  const lines = new Set<Line>()
  let wishes = NONE
  let wished: string[] | null = null
  let said: readonly string[] = []

  /** Gives a text in pieces, as fast as a quick speaker. */
  async function tell(line: Line, side: 'input' | 'output', text: string, wordMs = WORD_MS) {
    for (const word of text.split(/\s+/)) {
      line.send({ type: `session.${side}_transcript.delta`, delta: ` ${word}` })
      await pause(wordMs)
    }
  }
  async function speakNow(line: Line, words: string): Promise<void> {
    said = [...said, words].slice(-MOST_KEPT)
    const { soundOf } = await import('./speech')
    const sound = soundOf(words)
    line.say(sound)
    const lastsMs = (sound.length / RATE) * 1000
    await tell(line, 'output', words, lastsMs / words.split(/\s+/).length)
  }

  /** @param say gives what the person is taken to say, in their language */
  async function open(offer: string, isDictation: boolean, say: Speak): Promise<string> {
    // It is large, and most people never call.
    const { answerOffer } = await import('./peer')
    const usual = isDictation ? DICTATED : REQUESTED
    let phrases = 0
    const inTurn = oneAtATime()
    const speak = (line: Line, words: string) =>
      inTurn(async () => {
        if (lines.has(line)) await speakNow(line, words)
      })
    return answerOffer(offer, {
      open(line) {
        lines.add(line)
        line.send({ type: 'session.started' })
      },
      event(event, line) {
        if (event['type'] === 'session.close') {
          line.send({ type: 'session.closed', reason: 'client_requested' })
          line.close()
        }
        const content = asText(event['content'])
        if (event['type'] === 'session.instructions.append') void speak(line, wordsOf(content))
        if (event['type'] === 'session.commentary.append') {
          void speak(line, TAKES_LEAVE.test(content) ? LEAVE : content)
        }
      },
      phrase: async (line) => {
        const words = wished ? wished.shift() : say(usual[phrases % usual.length] ?? '')
        if (!words) return
        phrases += 1
        await tell(line, 'input', words)
        if (isDictation) return
        if (GOODBYE.test(words)) return speak(line, 'Goodbye, talk to you soon!')
        const delegation = { id: `request-${phrases}`, target: 'client' }
        line.send({ type: 'session.delegation.created', delegation })
      },
      end: (line) => lines.delete(line),
    })
  }

  return {
    open,
    wishes: () => wishes,
    wish(given: Partial<Wishes>) {
      wishes = { ...NONE, ...given }
      wished = wishes.says && [...wishes.says]
    },
    openSessions: () => lines.size,
    /** What it told people last. */
    said: () => said,
    /** Ends all sessions without a word. */
    drop() {
      for (const line of lines) line.drop()
    },
  }
}

/** What a voice makes of being told what to say. */
function wordsOf(instruction: string): string {
  if (instruction.startsWith('Say a short hi')) return HELLO
  if (TAKES_LEAVE.test(instruction)) return LEAVE
  // One that opens a call has other colons before its news.
  const news = instruction.startsWith('You hung up') ? NEWS_OF_CALL : /: ([^]+)$/
  return news.exec(instruction)?.[1] ?? 'This is how I sound.'
}
