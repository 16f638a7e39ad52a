import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createStore } from '../../../lib/store'
import { NO_CALL } from './call-state'
import { createDictation } from './dictation'
import { createFakeService } from './testing'
import { createVoiceCall, type CallOwner } from './voice-call'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

async function callWith(owner: Partial<CallOwner> = {}) {
  const service = createFakeService()
  const call = createVoiceCall(
    {
      onAsk: async (request) => `Did “${request}”.`,
      context: () => '',
      busy: () => false,
      onAway: () => {},
      ...owner,
    },
    service.outside,
    createStore(NO_CALL),
  )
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
      await pass(700)
    },
  }
}

test('a request is passed on and answered, and one that nobody heard is asked for again', async () => {
  const { call, ask, personSays, lastSaid, said, phase } = await callWith()
  await call.start()
  await vi.advanceTimersByTimeAsync(0)
  expect(phase()).toBe('live')
  expect(said()).toEqual(['greet'])
  await ask()
  expect(lastSaid()).toContain("didn't catch the request")
  await personSays(' Order')
  await personSays(' flour')
  await ask()
  expect(lastSaid()).toBe('Did “Order flour”.')
})

test('who calls from a task is not greeted, and hears news once the line is open', async () => {
  const { call, said, pass } = await callWith({ context: () => 'The user is in a task.' })
  const opening = call.start()
  expect(call.announce({ text: 'The order has left.', asks: false })).toBe(true)
  await opening
  await pass()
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
  await pass(7000)
  expect(call.state.get().lingering).toBe(true)
  await personSays('Wait')
  expect(call.state.get().lingering).toBe(false)
  call.armAway()
  await agentSays('Back soon.')
  await pass(11_000)
  expect(onAway).toHaveBeenCalledOnce()
  expect([phase(), service.listening()]).toEqual(['idle', 0])

  call.callBack({ text: 'Call +49 30 1234567.', asks: false }, 'marin')
  await pass()
  expect(call.state.get()).toMatchObject({ analyzing: true, micOn: false })
  expect(service.listening()).toBe(0)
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
  expect(call.state.get().micOn).toBe(false)
  await pass(2500)
  expect([phase(), call.state.get().notice]).toEqual(['idle', ''])
  await call.start()
  await pass()
  service.last()?.breakOff()
  expect([phase(), service.listening()]).toEqual(['ended', 0])
})

test('dictation tells phrases apart, and keeps the last words', async () => {
  const service = createFakeService()
  const heard: (readonly [string, boolean])[] = []
  const dictation = createDictation((...piece) => void heard.push(piece), service.outside)
  await dictation.start()
  await vi.advanceTimersByTimeAsync(0)
  expect(dictation.state.get().phase).toBe('listening')
  for (const delta of ['hel', 'lo'])
    service.last()?.tell('session.input_transcript.delta', { delta })
  await vi.advanceTimersByTimeAsync(2000)
  service.last()?.tell('session.input_transcript.delta', { delta: 'world' })
  const ended = dictation.finish()
  expect(service.listening()).toBe(0)
  await ended
  expect(heard).toEqual([
    ['hel', true],
    ['lo', false],
    ['world', true],
  ])
})
