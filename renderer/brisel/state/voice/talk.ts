/** One call, from its first word to its last: what was said in it, and when. */
import type { News } from '../../lib/voice/instructions'
import { pause } from '../../../lib/pause'
import type { Line } from './line'
import type { Sound } from './sound'

export type CallKind =
  | 'call'
  /** The agent calls. */
  | 'callBack'
  /** A sample of a voice, without a microphone. */
  | 'preview'
  /** The same call goes on in another voice. */
  | 'switch'

export interface Talk {
  readonly line: Line
  readonly sound: Sound
  readonly kind: CallKind
  /** What the agent calls for. */
  readonly news: News | null
  isLive: boolean
  isEnding: boolean
  isSayingGoodbye: boolean
  endsAfterAnswer: boolean
  /** The microphone waits until the agent has begun to speak. */
  isHeld: boolean
  /** Work was handed out: a short silence is enough to hang up. */
  isAway: boolean
  /** To be said once the call has begun. */
  readonly waiting: string[]
  /** What the agent was told to say, and has not begun to. */
  readonly unheard: News[]
  /** What the person has said since their last request. */
  unasked: string
  lastRequest: string
  utterance: string
  isUtteranceAnswered: boolean
  agentWords: string
  /** When anybody spoke last. */
  heardAt: number
  agentSpokeAt: number
}

export const createTalk = (given: Pick<Talk, 'line' | 'sound' | 'kind' | 'news'>): Talk => ({
  ...given,
  isLive: false,
  isEnding: false,
  isSayingGoodbye: false,
  endsAfterAnswer: false,
  isHeld: given.kind === 'callBack',
  isAway: given.kind === 'callBack' && !given.news?.asks,
  waiting: [],
  unheard: [],
  unasked: '',
  lastRequest: '',
  utterance: '',
  isUtteranceAnswered: false,
  agentWords: '',
  heardAt: 0,
  agentSpokeAt: 0,
})

const MOST_KEPT = 400

export function notePersonSaid(talk: Talk, words: string): void {
  talk.agentWords = ''
  talk.heardAt = Date.now()
  talk.unasked += words
  talk.utterance = talk.isUtteranceAnswered ? words : talk.utterance + words
  talk.isUtteranceAnswered = false
}

/** Answers whether these are its first words on what the person said last. */
export function noteAgentSaid(talk: Talk, words: string): boolean {
  const isAnswer = !talk.isUtteranceAnswered && talk.utterance !== ''
  talk.isUtteranceAnswered = true
  talk.unheard.length = 0
  talk.agentWords = (talk.agentWords + words).slice(-MOST_KEPT)
  talk.agentSpokeAt = Date.now()
  talk.heardAt = talk.agentSpokeAt
  return isAnswer
}

/** What the person wants now. An empty one says that nobody understood. */
export function takeRequest(talk: Talk): string {
  talk.lastRequest = talk.unasked.trim() || talk.lastRequest
  talk.unasked = ''
  return talk.lastRequest
}

const LOOK_MS = 150
const LONGEST_SPEECH_MS = 12_000
const FIRST_WORD_MS = 5000
const AFTER_SPEECH_MS = 1500

/** The agent says what it has been told to, and nobody cuts it off. */
export async function untilAgentHasSpoken(talk: Talk, isOver: () => boolean): Promise<void> {
  const startedAt = Date.now()
  talk.agentSpokeAt = 0
  while (!isOver()) {
    await pause(LOOK_MS)
    const now = Date.now()
    if (now - startedAt >= LONGEST_SPEECH_MS) return
    if (talk.agentSpokeAt === 0 && now - startedAt >= FIRST_WORD_MS) return
    if (talk.agentSpokeAt > 0 && now - talk.agentSpokeAt >= AFTER_SPEECH_MS) return
  }
}
