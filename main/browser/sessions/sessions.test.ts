/*
 * Drives the agent's side and the person's side of the task browsers against fake tabs and a clock
 * moved by hand, so time limits can be checked to the millisecond. Both sides act on the same live
 * sessions, and the outcome is read from what calls return, from the states sent out and from what
 * a fake tab logged. State builds up within a test, so moving a call or a clock step changes what
 * later lines expect. One case feeds the hand-over watch directly with pages it builds.
 */
import { beforeEach, expect, test } from 'vitest'
import { parseStepRequest } from '../../../shared/browser/steps'
import { fakeBrowser, fakeTab, pageOf } from '../testing/fake-tabs'
import { watchTick, type HandOverWatch } from './hand-over-watch'

let { tabs, states, clock, live, agent, person } = fakeBrowser()
// The helpers below read these variables when they are called, so they work on the fresh browser
// of the running test.
beforeEach(() => ({ tabs, states, clock, live, agent, person } = fakeBrowser()))

/**
 * Both sides are above the 200 pixels a usable stage needs. Tests narrow the width to 150 to fall
 * below it.
 */
const STAGE = { x: 0, y: 0, width: 600, height: 500 }
const URL_A = 'https://a.b/'
const lastTab = () => {
  const tab = tabs.at(-1)
  if (!tab) throw new Error('no tab')
  return tab
}
const step = (body: object) => {
  const parsed = parseStepRequest(body)
  if (!parsed.ok) throw new Error(parsed.message)
  return parsed.value
}
/**
 * With include_page the step reads the page afterwards, which shows whether the agent still held
 * the browser by then.
 */
const click = step({ action: 'click', element: 1, include_page: true })
/** Keeps the last tab from answering until the answer is called. */
const holdTab = () => {
  // The promise's executor runs at once, so the function returned is already the one that releases
  // the tab.
  let go = () => {}
  lastTab().busy = new Promise((resolve) => (go = resolve))
  return go
}
/**
 * A timer fires only after the pending promise callbacks have run, so queued calls get as far as
 * they can.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))

test('a task keeps its browser, and the least used one makes room', () => {
  expect(agent.open('s0', URL_A)).toEqual({ created: true, url: URL_A })
  expect(agent.open('s0', 'https://other/')).toEqual({ created: false, url: URL_A })
  for (let count = 1; count < 6; count++) {
    clock.now += 1
    agent.open(`s${count}`, null)
  }
  // Opening again counts as use, so s1 is now the oldest and goes when s6 needs room.
  agent.open('s0', null)
  clock.now += 1
  agent.open('s6', null)
  expect(states.filter((state) => !state.open).map((state) => state.sessionId)).toEqual(['s1'])

  // A stage too narrow to draw on still counts as showing s0. With the other five held by the
  // person, none can be evicted.
  person.show('s0', { ...STAGE, width: 150 })
  for (const id of ['s2', 's3', 's4', 's5', 's6']) person.takeOver(id)
  expect(() => agent.open('s7', null)).toThrow('at most 6 tasks keep a browser open')
  clock.now += 901_000
  person.handBack('s2')
  clock.now += 9_900_000
  // 9,900,000 ms have passed since the hand-back, and 9,000,000 of them were sleep. That leaves
  // exactly 900,000 idle, and a session closes only beyond that, hence the one extra millisecond
  // below.
  live.sweepIdle(9_000_000)
  expect(live.get('s2')).toBeDefined()
  clock.now += 1
  live.sweepIdle()
  expect(live.get('s2')).toBeUndefined()
  // It has been idle for longer than s2, but the shown session is exempt from the sweep.
  expect(live.get('s0')).toBeDefined()
})

test('a closed browser comes back blank, and none without a window', async () => {
  agent.open('s', URL_A)
  // This closes the open sessions too, so once the window is back the agent's call creates a new
  // one without the old address.
  live.setAvailable(false)
  await expect(agent.page('s', 1)).rejects.toThrow("the app's window is closed")
  expect(person.show('s', STAGE)).toEqual({ exists: false, drawn: false })
  live.setAvailable(true)
  expect(await agent.page('s', 1)).toMatchObject({ url: 'about:blank' })
  expect(agent.info('s')).toMatchObject({ url: null, viewers: 0 })
  expect(() => agent.info('t')).toThrow('no browser is open for t')
})

test('numbers of tabs are never given twice, and the last one left is blank', async () => {
  agent.open('s', URL_A)
  await agent.closeTab('s', 't1')
  expect(await agent.tabs('s')).toEqual([
    { id: 't2', url: 'about:blank', title: 'Page', active: true },
  ])
  await agent.newTab('s', URL_A)
  await agent.newTab('s', null)
  await agent.closeTab('s', 't3')
  expect((await agent.tabs('s')).map((tab) => [tab.id, tab.active])).toEqual([
    ['t2', false],
    ['t4', true],
  ])
  await agent.closeTab('s', 't4')
  expect(await agent.activateTab('s', 't2')).toMatchObject({ active: true })
  await expect(agent.closeTab('s', 't4')).rejects.toThrow('no tab t4')
  // The address is checked before the call joins the queue.
  await expect(agent.newTab('s', 'https://refused/')).rejects.toThrow('that address is blocked')
})

test('calls of a task run in turn, whatever becomes of one', async () => {
  agent.open('s', null)
  const go = holdTab()
  const calls = [agent.activateTab('s', 't9'), agent.page('s', 0), agent.newTab('s', null)]
  // The outcomes are collected before anything is awaited, so the expected rejection of t9 never
  // counts as unhandled.
  const outcomes = Promise.allSettled(calls)
  await settled()
  expect(tabs).toHaveLength(1)
  go()
  expect((await outcomes).map(({ status }) => status)).toEqual([
    'rejected',
    'fulfilled',
    'fulfilled',
  ])
})

test('the person takes over in the middle of a read and of a step', async () => {
  agent.open('s', null)
  let go = holdTab()
  const read = agent.page('s', 0)
  // This one is still queued when control changes. It fails on the check at the start of its turn,
  // the first one on its aborted read.
  const next = agent.page('s', 0)
  const outcomes = Promise.allSettled([read, next])
  await settled()
  person.takeOver('s')
  expect(lastTab().log.slice(-2)).toEqual(['abort', 'watch'])
  go()
  expect(await outcomes).toMatchObject([
    { reason: { message: 'The browser passed to the person during the read.' } },
    { reason: { message: 'The person is using the browser.' } },
  ])
  expect(() => agent.close('s')).toThrow('The person is using the browser.')
  person.handBack('s')
  // Taking over and handing back are two changes of control, and each raises seq by one.
  expect(agent.info('s').control).toMatchObject({ holder: 'agent', by: 'person', seq: 2 })

  go = holdTab()
  const act = agent.action('s', click)
  await settled()
  agent.control('s', { holder: 'human', reason: 'sign in' })
  go()
  // The click was taken, so it succeeds, but the page is left out because the person holds the
  // browser by then.
  expect(await act).toEqual({ ok: true, url: 'about:blank' })
  await expect(agent.page('s', 0)).rejects.toThrow('The person is using the browser (sign in).')
  person.handBack('s')
  expect(await agent.action('s', click)).toHaveProperty('page.text')
  agent.close('s')
  expect(lastTab().log.at(-1)).toBe('close')
})

test('a site that asks for a password hands the browser to the person', () => {
  agent.open('s', null)
  const answers: unknown[] = []
  const ask = (host: string) =>
    lastTab().hooks.login({ host, respond: (answer) => answers.push([host, answer]) })
  ask('one.test')
  expect(states.at(-1)).toMatchObject({
    login: { host: 'one.test' },
    control: {
      holder: 'human',
      by: 'agent',
      reason: 'one.test asks for a username and password.',
    },
  })
  // A second request answers the first with null before it takes its place.
  ask('two.test')
  const ann = { username: 'ann', password: 'p' }
  person.answerLogin('s', ann)
  ask('three.test')
  // Answering two.test left the person in control. Handing back drops the request still open, so
  // three.test gets null.
  person.handBack('s')
  expect(answers).toEqual([
    ['one.test', null],
    ['two.test', ann],
    ['three.test', null],
  ])
  expect(states.at(-1)).toMatchObject({ login: null, control: { holder: 'agent' } })
})

test('a pop-up opens only after somebody did something, and in front only for the person', () => {
  agent.open('s', null)
  const { hooks } = lastTab()
  expect(hooks.popupAllowed()).toBe(false)
  hooks.personInput()
  clock.now += 1000
  // The window of 1000 ms includes its last millisecond, and one input pays for one pop-up only.
  expect([hooks.popupAllowed(), hooks.popupAllowed()]).toEqual([true, false])
  hooks.personInput()
  clock.now += 1001
  expect(hooks.popupAllowed()).toBe(false)

  hooks.adopt(fakeTab(hooks, URL_A))
  expect(states.at(-1)).toMatchObject({ url: 'about:blank', tabs: [{}, { active: false }] })
  person.takeOver('s')
  hooks.adopt(fakeTab(hooks, URL_A))
  expect(states.at(-1)).toMatchObject({ url: URL_A, tabs: [{}, {}, { active: true }] })
  // Three tabs are open already, so these 17 bring the session to 20, where it is full and the
  // next one is closed.
  for (let count = 3; count < 20; count++) hooks.adopt(fakeTab(hooks, URL_A))
  const late = fakeTab(hooks, URL_A)
  hooks.adopt(late)
  expect(late.log).toEqual(['close'])

  const [first] = tabs
  if (first) hooks.closed(first)
  expect(states.at(-1)?.tabs).toHaveLength(19)
})

test('the pane shows one task’s tab, and a stage too small for it none', () => {
  agent.open('s', null)
  const [tab] = tabs
  expect(person.show('s', STAGE)).toEqual({ exists: true, drawn: true })
  expect(person.setBounds({ ...STAGE, width: 150 })).toEqual({ drawn: false })
  agent.open('t', null)
  expect(person.show('t', { ...STAGE, width: 700 })).toEqual({ exists: true, drawn: true })
  person.hide()
  // The number is the width. At 150 the tab is parked at the last usable 600, and once the other
  // task is shown it is parked again at the new 700.
  expect(tab?.log).toEqual(['park 900', 'show 600', 'park 600', 'park 700'])
  expect(lastTab().log).toEqual(['park 600', 'show 700', 'park 700'])
})

test('keeps the latest downloads, and all that wait for an answer', () => {
  agent.open('s', null)
  const { hooks } = lastTab()
  for (let id = 1; id <= 7; id++)
    hooks.download({ id: `${id}`, name: '', folder: '', state: id < 3 ? 'waiting' : 'completed' })
  expect(
    states
      .at(-1)
      ?.downloads.map(({ id }) => id)
      .join(''),
  ).toBe('7654321')
})

test('the browser comes back by itself once the person has done what was asked', async () => {
  agent.open('s', null)
  const box = { id: 3, role: 'checkbox', name: 'Agree' }
  lastTab().elements = [{ ...box, checked: false }]
  const waitFor = { element: 3, state: 'checked' } as const
  expect(agent.control('s', { holder: 'human', reason: '', waitFor }).watching).toBe(true)
  const look = async () => {
    await settled()
    clock.tick?.()
    await settled()
  }
  // The input must come later than the hand-over, as one at the same instant doesn't count.
  clock.now += 10
  lastTab().hooks.personInput()
  lastTab().elements = [{ ...box, checked: true }]
  await look()
  // The person has now been idle for 2999 ms, one short of the 3000 that the watch asks for.
  clock.now += 2999
  await look()
  expect(states.at(-1)?.control.holder).toBe('human')
  clock.now += 1
  await look()
  expect(states.at(-1)).toMatchObject({
    watching: false,
    control: { holder: 'agent', by: 'person' },
  })
  // With no hand-over left to watch, the repeating timer is stopped.
  expect(clock.tick).toBeNull()
})

// The threshold is a fifth of the larger page, rounded up, but at least three. For 21 elements it
// is 5, and for 10 it is 3 rather than 2.
test.each([
  ['a few new elements of many', 21, 4, false],
  ['a fifth of many', 21, 5, true],
  ['two of ten', 10, 2, false],
  ['three of ten', 10, 3, true],
])('a page has changed with %s', (_what, size, added, expected) => {
  const elements = Array.from({ length: size }, (_, id) => ({ id, role: 'link', name: `${id}` }))
  const watch: HandOverWatch = {
    waitFor: { page: 'changes' },
    handedAt: 0,
    before: pageOf(URL_A, elements.slice(added)),
    lastKey: null,
  }
  const clockAt = { now: 9000, lastPersonInputAt: 1 }
  // The first look only records the page's key. The second finds the same key, so the page has
  // settled and the comparison decides.
  watchTick(watch, pageOf(URL_A, elements), clockAt)
  expect(watchTick(watch, pageOf(URL_A, elements), clockAt)).toBe(expected)
})

test('a page that is only offered leaves what the agent has opened alone', async () => {
  // With no browser open yet, even an offer creates one at its address. Later offers change
  // nothing, while an address the person wrote loads in the same tab.
  await person.open('s', URL_A, true)
  expect(lastTab().url).toBe(URL_A)
  await person.open('s', 'https://other/', true)
  expect([lastTab().url, tabs.length]).toEqual([URL_A, 1])
  await person.open('s', 'https://other/')
  expect(lastTab().url).toBe('https://other/')
})
