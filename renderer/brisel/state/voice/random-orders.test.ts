// People press, services answer late or not at all: whatever the order, nobody is listened to in secret.
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createStore } from '../../../lib/store'
import { NO_CALL } from './call-state'
import { createDictation } from './dictation'
import { createFakeService } from './testing'
import { createVoiceCall } from './voice-call'

// The delays of the fake service, the slow answers and the waits between steps run on this clock,
// so 500 orders take no real waiting.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const ORDERS = 500
const STEPS = 14
/** Longer than the page waits for anything. */
const AT_REST_MS = 60_000

/** The same numbers for the same order, so that one that fails can be looked at. */
function randomNumbers(seed: number): (below: number) => number {
  // One sequence feeds the choice of acts, the delays and the failures alike, so a draw added or
  // removed anywhere changes all that follows for that seed.
  let state = seed * 2_654_435_761 + 1
  return (below) => {
    // The unsigned shift keeps state from 0 up to 2 ** 32 - 1; the quotient stays below 1, and
    // random(3) can give 0, 1 or 2 but not 3.
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return Math.floor((state / 2 ** 32) * below)
  }
}

async function playOrder(seed: number): Promise<void> {
  const random = randomNumbers(seed)
  // A delay is zero at least a third of the time and 798 ms at most, so steps finish both at once
  // and out of turn; one in eight fails.
  const ways = { delayMs: () => random(3) * random(400), fails: () => random(8) === 0 }
  const service = createFakeService(ways)
  const state = createStore(NO_CALL)
  const owner = {
    onAsk: () => new Promise<string>((resolve) => setTimeout(resolve, random(3000), 'Done.')),
    context: () => '',
    busy: () => random(2) === 0,
    unanswered: () => [],
    onAway: () => {},
  }
  const call = createVoiceCall(owner, service.outside, state)
  const dictation = createDictation(() => {}, service.outside)
  const news = { text: 'It is done.', asks: false }
  const acts: Readonly<Record<string, () => unknown>> = {
    call: () => call.start(),
    callAgain: () => call.start({ voice: 'marin' }),
    hangUp: call.hangUp,
    signOff: call.signOff,
    switchVoice: () => call.switchVoice('marin'),
    callBack: () => call.callBack(news, 'cinder'),
    announce: () => call.announce(news),
    endAfterAnswer: call.hangUpAfterAnswer,
    closeNotice: call.dismiss,
    dictate: dictation.toggle,
    stopDictating: dictation.stop,
    leaveComposer: dictation.leave,
    speak: () => service.last()?.tell('session.input_transcript.delta', { delta: ' bye' }),
    answer: () => service.last()?.tell('session.output_transcript.delta', { delta: ' Yes' }),
    ask: () =>
      service
        .last()
        ?.tell('session.delegation.created', { delegation: { id: 'a', target: 'client' } }),
    breakOff: () => service.last()?.breakOff(),
    unplug: service.unplug,
    wait: () => vi.advanceTimersByTimeAsync(random(12_000)),
  }
  const names = Object.keys(acts)
  const done: string[] = []
  for (let step = 0; step < STEPS; step += 1) {
    const name = names[random(names.length)] ?? ''
    done.push(name)
    // Not awaited, so that the next act can come while this one is still opening or closing
    // something.
    void acts[name]?.()
    await vi.advanceTimersByTimeAsync(random(4) * random(300))
    // A call that is ending no longer counts as one that shows it listens, so its microphone has
    // to be silent by then.
    const isHeard = state.get().micOn && state.get().phase !== 'ending'
    const isDictating = ['starting', 'listening'].includes(dictation.state.get().phase)
    const shown = Number(isHeard) + Number(isDictating)
    // Fewer is fine, as a microphone may still be on its way; more means that one hears without
    // being shown. The message names the seed and the acts so far, enough to play the order again.
    expect(service.listening(), `${seed}: ${done}`).toBeLessThanOrEqual(shown)
  }
  call.leave()
  dictation.leave()
  // No time passes between leaving and this check: silence is due at once, while connections and
  // sessions have AT_REST_MS to close.
  expect(service.listening(), `${seed}: ${done}`).toBe(0)
  await vi.advanceTimersByTimeAsync(AT_REST_MS)
  expect(service.left(), `${seed}: ${done}`).toEqual({ microphones: 0, peers: 0, sessions: 0 })
}

test('no order of events leaves a microphone, a connection or a session open', async () => {
  for (let seed = 1; seed <= ORDERS; seed += 1) await playOrder(seed)
})
