/*
 * Drives whole calls and dictations against the fake service on a fake clock, from the first word
 * to hanging up, calling back or losing the line. A test speaks for both sides by sending
 * transcript events, lets time pass, and then reads the state, what the agent was told and what
 * the owner got through onAway. Messages from the service arrive on microtasks, so time has to
 * pass, if only 0 ms, before their effect shows; a broken connection is reported at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createStore } from '../../../lib/store'
import { NO_CALL } from './call-state'
import { createDictation } from './dictation'
import { createFakeService } from './testing'
import { createVoiceCall, type CallOwner } from './voice-call'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Builds a call that has not started yet. The owner given here replaces single answers of a quiet
 * default one, which has no work going on and no open questions.
 */
async function callWith(owner: Partial<CallOwner> = {}) {
  const service = createFakeService()
  const call = createVoiceCall(
    {
      onAsk: async (request) => `Did “${request}”.`,
      context: () => '',
      busy: () => false,
      unanswered: () => [],
      onAway: () => {},
      ...owner,
    },
    service.outside,
    createStore(NO_CALL),
  )
  // Even 0 ms is of use: it lets the promises and queued messages that are due run to their end.
  const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
  const tell = async (type: string, fields?: object) => {
    service.last()?.tell(type, fields)
    await pass()
  }
  return {
    call,
    service,
    pass,
    phase: () => call.state.get().phase,
    /** What the voice agent was told, by the kind of each. */
    said: () => (service.last()?.said ?? []).map(({ event_id: id }) => String(id).split('_')[0]),
    lastSaid: () => String(service.last()?.said.at(-1)?.['content']),
    personSays: (delta: string) => tell('session.input_transcript.delta', { delta }),
    agentSays: (delta: string) => tell('session.output_transcript.delta', { delta }),
    ask: async () => {
      await tell('session.delegation.created', { delegation: { id: 'd1', target: 'client' } })
      // The answer to a request does not come in the same moment; this wait covers the time until
      // it has been sent.
      await pass(700)
    },
  }
}

test('a request is passed on and answered, and one that nobody heard is asked for again', async () => {
  const { call, ask, personSays, lastSaid, said, phase } = await callWith()
  await call.start()
  await vi.advanceTimersByTimeAsync(0)
  expect(phase()).toBe('live')
  // Each event id begins with its kind, as in "greet_" and what follows. The context is empty
  // here, so no context event comes before the greeting.
  expect(said()).toEqual(['greet'])
  await ask()
  // No words of the person came before this request, so there is nothing to hand to onAsk, and the
  // agent is told to ask again.
  expect(lastSaid()).toContain("didn't catch the request")
  await personSays(' Order')
  await personSays(' flour')
  await ask()
  // The pieces " Order" and " flour" are joined and trimmed before onAsk gets them.
  expect(lastSaid()).toBe('Did “Order flour”.')
})

test('who calls from a task is not greeted, and hears news once the line is open', async () => {
  const { call, said, pass } = await callWith({ context: () => 'The user is in a task.' })
  const opening = call.start()
  // The line is still opening, since start() has not been awaited. The news is accepted all the
  // same and kept until the call is live.
  expect(call.announce({ text: 'The order has left.', asks: false })).toBe(true)
  await opening
  await pass()
  // The order counts: what the person looks at comes first, then the news that waited. A context
  // also takes the place of the greeting.
  expect(said()).toEqual(['context', 'announce'])
})

test('it hangs up in silence while the agent works, unless somebody speaks, and calls back', async () => {
  const onAway = vi.fn()
  const { call, pass, personSays, agentSays, lastSaid, phase, service } = await callWith({
    busy: () => true,
    onAway,
  })
  await call.start()
  await pass()
  await agentSays('I am on it.')
  call.armAway()
  // Seven seconds of silence are enough for the call to linger, but not yet to hang up.
  await pass(7000)
  expect(call.state.get().lingering).toBe(true)
  await personSays('Wait')
  expect(call.state.get().lingering).toBe(false)
  // The person's words took the call out of lingering, so it has to be armed again before silence
  // can end it.
  call.armAway()
  await agentSays('Back soon.')
  await pass(11_000)
  expect(onAway).toHaveBeenCalledOnce()
  // Hanging up to wait for work is no failure: the phase goes to idle, not to ended, and the
  // microphone is let go.
  expect([phase(), service.listening()]).toEqual(['idle', 0])

  call.callBack({ text: 'Call +49 30 1234567.', asks: false }, 'marin')
  await pass()
  // In a call that the agent makes, the microphone is held until the agent has begun to speak, so
  // that nobody is heard before they know of the call.
  expect(call.state.get()).toMatchObject({ analyzing: true, micOn: false })
  expect(service.listening()).toBe(0)
  // The agent's last words from the call before are handed on, so that the new one can follow from
  // them.
  expect(lastSaid()).toContain('Back soon.')
  expect(lastSaid()).toContain('The result: Call [phone number].')
  await agentSays('Hey')
  expect(call.state.get()).toMatchObject({ analyzing: false, micOn: true })
})

test('a goodbye ends the call after the last word, and a broken line at once', async () => {
  const { call, pass, personSays, agentSays, phase, service } = await callWith()
  await call.start()
  await pass()
  await personSays('OK thanks, bye')
  await agentSays('Bye')
  await agentSays(' bye!')
  // After both goodbyes the microphone is off before the call is over, so nothing said in the last
  // seconds is heard.
  expect(call.state.get().micOn).toBe(false)
  await pass(2500)
  expect([phase(), call.state.get().notice]).toEqual(['idle', ''])
  await call.start()
  await pass()
  service.last()?.breakOff()
  // No time passes after the break: a lost line has to silence the microphone in the same step.
  // The phase is ended here, while a goodbye leads to idle.
  expect([phase(), service.listening()]).toEqual(['ended', 0])
})

test('who is asked has time to think, also in a call that the agent makes', async () => {
  const { call, pass, agentSays, phase } = await callWith({ busy: () => true })
  const question = { text: 'Rye or wheat?', asks: true }
  await call.start()
  await pass()
  call.armAway()
  // A question outweighs the short silence that armAway allows: the call is still live after 50
  // seconds and over by 70.
  call.announce(question)
  await agentSays('Rye or wheat?')
  await pass(50_000)
  expect(phase()).toBe('live')
  await pass(20_000)
  expect(phase()).toBe('idle')
  // News that asks does not start a call-back with the short silence either, which createTalk
  // decides from asks.
  call.callBack(question, 'marin')
  await pass()
  await agentSays('Rye or wheat?')
  await pass(50_000)
  expect(phase()).toBe('live')
})

test('whoever has not hung up by a button still hears of the work that goes on', async () => {
  const onAway = vi.fn()
  const { call, pass, personSays, agentSays, service } = await callWith({
    busy: () => true,
    onAway,
  })
  const news = { text: 'The flour is here.', asks: false }
  // Each row holds a name, how often onAway is due, and the act that ends the call. Only the two
  // buttons keep the owner from hearing of it.
  const ways: readonly (readonly [string, number, () => unknown])[] = [
    ['a lost line', 1, () => service.last()?.breakOff()],
    ['a service that ends it', 1, () => service.last()?.tell('session.closed', { reason: 'full' })],
    ['a goodbye', 1, () => personSays('Great, thanks, bye').then(() => agentSays('Bye'))],
    ['asking to hang up', 1, call.hangUpAfterAnswer],
    ['the button', 0, call.hangUp],
    ['the microphone button', 0, call.signOff],
  ]
  for (const [name, times, end] of ways) {
    onAway.mockClear()
    await call.start()
    await pass()
    await agentSays('On it.')
    await end()
    await pass(20_000)
    // Clears away what an ended call still shows before the next row starts. As it comes before
    // the check, it also proves that hanging up afterwards adds no second onAway.
    call.hangUp()
    await pass(10_000)
    expect(onAway, name).toHaveBeenCalledTimes(times)
  }
  onAway.mockClear()
  await call.start()
  await pass()
  service.last()?.breakOff('disconnected')
  // A line that is only disconnected still takes news. When it then fails for good, the agent has
  // not said the news, so onAway has to hand it back.
  expect(call.announce(news)).toBe(true)
  service.last()?.breakOff()
  expect(onAway).toHaveBeenCalledWith([news])
})

test('a question that waits when the line is lost is asked again, once', async () => {
  const onAway = vi.fn()
  const question = { text: 'Rye or wheat?', asks: true }
  const { call, pass, agentSays, service } = await callWith({
    unanswered: () => [question],
    onAway,
  })
  // Once heard, the question is no longer among the unheard news and comes from unanswered()
  // alone. Unheard, it is known from both places and still may be handed over only once.
  for (const isHeard of [true, false]) {
    await call.start()
    await pass()
    call.announce(question)
    if (isHeard) await agentSays('Rye or wheat?')
    service.last()?.breakOff()
    expect(onAway).toHaveBeenLastCalledWith([question])
  }
})

test('another microphone takes the place of one that goes, and without one nobody is heard', async () => {
  const { call, pass, phase, service } = await callWith()
  await call.start()
  await pass()
  service.unplug()
  // The loss shows at once, in the same step as the unplugging; the next pass lets another
  // microphone take its place.
  expect(call.state.get().interrupted).toBe(true)
  await pass()
  expect([phase(), call.state.get().interrupted, service.listening()]).toEqual(['live', false, 1])
  // Works in the middle of the call because the call holds this same object. The name is set by
  // hand, since the notice is chosen by the name of the error, not by its message.
  service.outside.microphone = () =>
    Promise.reject(Object.assign(new Error('No'), { name: 'NotFoundError' }))
  service.unplug()
  await pass()
  expect(call.state.get()).toMatchObject({ phase: 'ended', notice: 'No microphone found.' })
})

test('dictation shows that nobody hears it, and says that its line was lost', async () => {
  const service = createFakeService()
  const dictation = createDictation(() => {}, service.outside)
  const begin = async () => {
    await dictation.start()
    await vi.advanceTimersByTimeAsync(0)
  }
  await begin()
  // A line that may come back puts dictation into starting again, so that it does not claim to
  // listen while nobody hears. Only a failed one stops it with an error.
  service.last()?.breakOff('disconnected')
  expect(dictation.state.get().phase).toBe('starting')
  service.last()?.breakOff('connected')
  expect(dictation.state.get().phase).toBe('listening')
  service.last()?.breakOff()
  expect(dictation.state.get()).toMatchObject({
    phase: 'idle',
    error: expect.stringContaining('connection was lost'),
  })
  await begin()
  dictation.stop()
  // The person has stopped already, so a line that breaks now is no loss to tell them about.
  service.last()?.breakOff()
  expect(dictation.state.get()).toEqual({ phase: 'idle', error: '' })
})

test('dictation tells phrases apart, and keeps the last words', async () => {
  const service = createFakeService()
  // Each piece comes with whether it begins a new phrase: "lo" follows "hel" at once and goes on
  // with it, while "world" comes after two seconds of silence and starts another.
  const heard: (readonly [string, boolean])[] = []
  const dictation = createDictation((...piece) => void heard.push(piece), service.outside)
  await dictation.start()
  await vi.advanceTimersByTimeAsync(0)
  expect(dictation.state.get().phase).toBe('listening')
  for (const delta of ['hel', 'lo'])
    service.last()?.tell('session.input_transcript.delta', { delta })
  await vi.advanceTimersByTimeAsync(2000)
  service.last()?.tell('session.input_transcript.delta', { delta: 'world' })
  // "world" is still queued when finish() is called. The microphone has to be silent at once, yet
  // the line stays open long enough for these last words to arrive.
  const ended = dictation.finish()
  expect(service.listening()).toBe(0)
  await ended
  expect(heard).toEqual([
    ['hel', true],
    ['lo', false],
    ['world', true],
  ])
})
