/** A spoken conversation with the agent. Of several things that want the line, the latest has it. */
import { isRecord, type JsonRecord, textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { pause } from '../../../lib/pause'
import { changerOf } from '../../../lib/store'
import {
  announcement,
  GOODBYE,
  SAY_AGAIN,
  sayable,
  SIGN_OFF,
  type News,
} from '../../lib/voice/instructions'
import { isGoodbye } from '../../lib/voice/spoken-text'
import { callState, NO_CALL, type CallState } from './call-state'
import { createLine, OUTSIDE } from './line'
import { lacksMicrophone, openingError } from './opening-error'
import { instruct, openTalk, outcomeOf, reply } from './say'
import { openSound } from './sound'
import {
  createTalk,
  noteAgentSaid,
  notePersonSaid,
  takeRequest,
  untilAgentHasSpoken,
  type CallKind,
  type Talk,
} from './talk'

const LAST_WORDS_MS = 700
const FADE_MS = 360
const CLOSING_MS = 8000
const LONGEST_HOLD_MS = 20_000
const LOOK_MS = 1000
const SILENCE_MS = 60_000
const AWAY_SILENCE_MS = 5000
const GRACE_MS = 3500

export interface CallOwner {
  /** Sees to what the person wants, and answers what to tell them. */
  readonly onAsk: (request: string) => Promise<string>
  /** What they are looking at. */
  readonly context: () => string
  /** Work that was handed out in the call goes on. */
  readonly busy: () => boolean
  /** What they were asked in a call, and have not answered. */
  readonly unanswered: () => readonly News[]
  /** The line is free, but people still have to hear of work that goes on, or of these news. */
  readonly onAway: (unheard: readonly News[]) => void
}

interface CallOptions {
  readonly voice?: string
  readonly kind?: CallKind
  readonly news?: News
}

export function createVoiceCall(
  owner: CallOwner,
  outside = { ...OUTSIDE, sound: openSound },
  state = callState,
) {
  const change = changerOf(state)
  let current: Talk | null = null
  let grace: ReturnType<typeof setTimeout> | undefined
  let lastSaid = ''

  const isOver = (talk: Talk) => () => current !== talk
  /** Unless the call is another one by then. */
  const later = (talk: Talk, ms: number, act: () => void) =>
    setTimeout(() => current === talk && act(), ms)

  // --- Beginning and end ----------------------------------------------------------------------

  async function start({ voice, kind = 'call', news }: CallOptions = {}): Promise<void> {
    if (current) return
    const sound = outside.sound()
    const measure = (side: keyof CallState['meters'], stream: MediaStream) =>
      change({ meters: { ...state.get().meters, [side]: sound.measure(stream) } })
    const line = createLine(
      { voice, isMute: kind === 'preview' },
      {
        event: (event) => current === talk && hear(talk, event),
        lost: (error) => current === talk && cutOff(talk, error ? openingError(error) : ''),
        interrupted: (interrupted) => current === talk && change({ interrupted }),
        microphone: (stream) => current === talk && measure('user', stream),
        voice(stream) {
          sound.play(stream)
          measure('agent', stream)
        },
      },
      outside,
    )
    const told = news && { ...news, text: sayable(news.text) }
    const talk = createTalk({ line, sound, kind, news: told ?? null })
    if (news) talk.unheard.push(news)
    current = talk
    line.listen(!talk.isHeld)
    state.set({
      ...NO_CALL,
      phase: 'starting',
      previewing: kind === 'preview',
      micOn: kind === 'call' || kind === 'switch',
      analyzing: talk.isHeld,
    })
    try {
      await line.open()
    } catch (error) {
      if (current !== talk) return
      // Who has no microphone would be called in vain again.
      if (lacksMicrophone(error)) talk.unheard.length = 0
      cutOff(talk, openingError(error))
    }
  }

  /** Lets go of everything that the call holds. */
  function clean(): void {
    current?.line.close()
    current?.sound.close()
    current = null
    change({ ...NO_CALL, phase: state.get().phase, notice: state.get().notice })
  }

  /** The call is over, and who has not ended it themselves is told. */
  function finish(notice = ''): void {
    const isWanted = state.get().phase === 'ending'
    clean()
    change(isWanted ? { phase: 'idle', notice: '' } : { phase: 'ended', notice })
  }

  /** Nobody has hung up: what the person waits for is still to be told. */
  function cutOff(talk: Talk, notice: string): void {
    finish(notice)
    if (talk.isEnding || talk.kind === 'preview') return
    // An answer may have been lost with the line.
    if (talk.isLive) talk.unheard.push(...questionsBut(talk.unheard))
    owe(talk, talk.agentWords)
  }

  const questionsBut = (known: readonly News[]): readonly News[] =>
    owner.unanswered().filter(({ text }) => !known.some((news) => news.text.includes(text)))

  /** @param words what the agent picks up from when it calls back */
  function owe(talk: Talk, words: string): void {
    const unheard = talk.unheard.splice(0)
    if (unheard.length === 0 && !owner.busy()) return
    lastSaid = words.trim().slice(-300)
    owner.onAway(unheard)
  }

  const mute = (talk: Talk): void => {
    talk.isHeld = false
    talk.line.listen(false)
    change({ micOn: false, analyzing: false })
  }

  function hangUp(): void {
    const talk = current
    if (!talk) return change({ phase: 'idle', notice: '' })
    talk.isEnding = true
    mute(talk)
    change({ phase: 'ending' })
    if (talk.line.send({ type: 'session.close' })) later(talk, CLOSING_MS, finish)
    else finish()
  }

  async function endByItself(talk: Talk): Promise<void> {
    if (current !== talk) return
    talk.isEnding = true
    change({ closing: true })
    await pause(FADE_MS)
    if (current === talk) hangUp()
  }

  async function endAfterSpeech(talk: Talk): Promise<void> {
    await untilAgentHasSpoken(talk, isOver(talk))
    await endByItself(talk)
  }

  function sayGoodbye(talk: Talk): void {
    if (talk.isEnding || talk.isSayingGoodbye) return
    talk.isSayingGoodbye = true
    talk.isEnding = true
    mute(talk)
    owe(talk, '')
    void endAfterSpeech(talk)
  }

  // --- What is said ---------------------------------------------------------------------------

  function hear(talk: Talk, event: JsonRecord): void {
    switch (event['type']) {
      case 'session.started':
        return begin(talk)
      case 'session.input_transcript.delta':
        stay(talk)
        return notePersonSaid(talk, textOf(event['delta']))
      case 'session.output_transcript.delta':
        stay(talk)
        openMicrophone(talk)
        if (noteAgentSaid(talk, textOf(event['delta'])) && isGoodbye(talk.utterance)) {
          sayGoodbye(talk)
        }
        return
      case 'session.delegation.created': {
        const { delegation } = event
        if (!isRecord(delegation) || delegation['target'] !== 'client') return
        const id = textOf(delegation['id'])
        if (id) void answer(talk, id)
        return
      }
      case 'session.closed':
        return cutOff(talk, reasonOf(textOf(event['reason'])))
      case 'error':
        console.warn('[voice-call] error', event['error'])
        openMicrophone(talk)
    }
  }

  const reasonOf = (reason: string): string =>
    reason === '' || reason === 'client_requested'
      ? ''
      : sharedTranslator('chat')('voiceCall.endedReason', { reason })

  function begin(talk: Talk): void {
    talk.isLive = true
    talk.heardAt = Date.now()
    change({ phase: 'live' })
    const isPreview = talk.kind === 'preview'
    openTalk(talk, lastSaid, isPreview ? '' : owner.context())
    if (isPreview) void endAfterSpeech(talk)
    else watchSilence(talk)
    if (talk.isHeld) later(talk, LONGEST_HOLD_MS, () => openMicrophone(talk))
  }

  function openMicrophone(talk: Talk): void {
    if (!talk.isHeld) return
    talk.isHeld = false
    talk.line.listen(true)
    change({ micOn: true, analyzing: false })
  }

  async function answer(talk: Talk, delegationId: string): Promise<void> {
    await pause(LAST_WORDS_MS)
    if (current !== talk) return
    const request = takeRequest(talk)
    if (request === '') return void reply(talk, 'nothing', delegationId, SAY_AGAIN)
    if (talk.isSayingGoodbye || (!talk.isEnding && isGoodbye(request))) {
      reply(talk, 'bye', delegationId, GOODBYE)
      return sayGoodbye(talk)
    }
    change({ working: true })
    const words = await outcomeOf(owner.onAsk(request))
    if (current !== talk) return
    change({ working: false })
    talk.heardAt = Date.now()
    reply(talk, 'result', delegationId, words)
    if (talk.endsAfterAnswer && !talk.isSayingGoodbye) await endAfterSpeech(talk)
  }

  // --- Silence --------------------------------------------------------------------------------

  function watchSilence(talk: Talk): void {
    later(talk, LOOK_MS, () => {
      watchSilence(talk)
      const { working, lingering } = state.get()
      if (working || lingering || talk.isEnding || talk.isHeld) return
      const silentMs = Date.now() - talk.heardAt
      if (silentMs < (talk.isAway ? AWAY_SILENCE_MS : SILENCE_MS)) return
      change({ lingering: true })
      grace = later(talk, GRACE_MS, () => leaveInSilence(talk))
    })
  }

  function leaveInSilence(talk: Talk): void {
    owe(talk, talk.agentWords)
    hangUp()
  }

  /** Somebody speaks: nobody hangs up now. */
  function stay(talk: Talk): void {
    if (!state.get().lingering) return
    clearTimeout(grace)
    talk.isAway = false
    talk.heardAt = Date.now()
    change({ lingering: false })
  }

  function restart(options: CallOptions): void {
    clean()
    change({ phase: 'idle', notice: '' })
    void start(options)
  }

  return {
    state,
    start,
    hangUp,
    /** The person has heard enough: the agent takes its leave. */
    signOff: () => {
      const talk = current
      if (!talk || state.get().closing) return
      talk.isEnding = true
      mute(talk)
      const isHeard = instruct(talk, 'bye', SIGN_OFF)
      void (isHeard ? endAfterSpeech(talk) : endByItself(talk))
    },
    /** Answers whether there is a call to end, once what was asked for is answered. */
    hangUpAfterAnswer: (): boolean => {
      if (!current) return false
      current.isEnding = true
      current.endsAfterAnswer = true
      mute(current)
      owe(current, '')
      return true
    },
    /** Answers whether there is a call in which it is told. */
    announce: (news: News): boolean => {
      const talk = current
      if (!talk || talk.isEnding || talk.kind === 'preview') return false
      const content = announcement(news)
      if (!talk.isLive) talk.waiting.push(content)
      else if (!instruct(talk, 'announce', content)) return false
      talk.unheard.push(news)
      stay(talk)
      // Who is asked needs time to think.
      if (news.asks) talk.isAway = false
      talk.heardAt = Date.now()
      return true
    },
    /** Calls the person. Who is on the line already is left alone. */
    callBack: (news: News, voice: string): void => {
      if (current?.isEnding || current?.kind === 'preview') clean()
      void start({ voice, kind: 'callBack', news })
    },
    /** The call goes on in another voice. Where there is none, people hear how it sounds. */
    switchVoice: (voice: string) => {
      const isOn = current && !current.isEnding && current.kind !== 'preview'
      restart({ voice, kind: isOn ? 'switch' : 'preview' })
    },
    /** Work was handed out, and nobody has to wait for it on the line. */
    armAway: () => {
      if (!current) return
      current.isAway = true
      current.heardAt = Date.now()
    },
    resume: () => {
      if (current) stay(current)
    },
    dismiss: () => change({ phase: 'idle', notice: '' }),
    /** The page goes. */
    leave: clean,
  }
}
