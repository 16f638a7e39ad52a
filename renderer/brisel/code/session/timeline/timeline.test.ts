/*
 * Checks the way from raw events to what the timeline draws: the fold joins events into items,
 * groups become log lines, and finished turns fold away behind their answers. Small builders make
 * events from a sequence number, and shapeOf writes items as short strings, so an expectation
 * shows both the order and what was joined. The tests of turns run the real fold first, so a
 * change there can break them too.
 */
import { describe, expect, test } from 'vitest'
import type { CodingEvent } from '../../../api/coding/records/events'
import { event } from '../testing'
import { formatRunningElapsed, formatWorkedDuration } from './durations'
import { EMPTY_TIMELINE, foldTimeline, type TimelineItem } from './fold'
import { activitySteps } from './steps'
import { finalAnswerSeqs, groupTimelineTurns } from './turns'

/**
 * Uses one task id throughout, so a call that is given an earlier result goes on from it instead
 * of beginning anew.
 */
const fold = (events: readonly CodingEvent[], before = EMPTY_TIMELINE) =>
  foldTimeline(before, 'task', events)

/** Each item as its type, or its events' types, with their numbers. */
const shapeOf = (items: readonly TimelineItem[]): readonly string[] =>
  items.map((item) =>
    (item.kind === 'event' ? [item.event] : item.events)
      .map(({ type, seq }) => `${type} ${seq}`)
      .join(', '),
  )

/**
 * Each command is an item of its own unless rest, which is spread last, gives it another item_id.
 */
const command = (seq: number, rest: Partial<CodingEvent> = {}) =>
  event(seq, 'command', { item_id: `c${seq}`, phase: 'completed', ...rest })
const says = (seq: number, text = 'words') =>
  event(seq, 'agent_message', { item_id: `m${seq}`, text, phase: 'completed' })
const asks = (seq: number) => event(seq, 'user_message', { text: 'please', phase: 'completed' })

describe('the fold', () => {
  test('joins the pieces of one message, and only those that follow each other', () => {
    // The pieces share their item and turn, so nothing but the command at 4 can keep the fifth
    // apart from the first three.
    const piece = (seq: number, text: string, rest = {}) =>
      event(seq, 'agent_message', { item_id: 'm', turn_id: 't', text, ...rest })
    const { items } = fold([
      piece(1, 'One ', { title: 'Title', data: { kept: true } }),
      piece(2, 'two'),
      piece(3, '.', { phase: 'completed' }),
      command(4),
      piece(5, 'More'),
    ])
    expect(shapeOf(items)).toEqual(['agent_message 3', 'command 4', 'agent_message 5'])
    // Words are joined from all three pieces and the phase comes from the last, while the title
    // and data that only the first piece had must survive.
    expect(items[0]).toMatchObject({
      event: { text: 'One two.', title: 'Title', phase: 'completed', data: { kept: true } },
    })
  })

  test.each<[string, CodingEvent, boolean]>([
    [
      'a queued message',
      event(1, 'user_message', { phase: 'pending', data: { queueId: 'q' } }),
      false,
    ],
    [
      'one that was sent',
      event(1, 'user_message', { phase: 'completed', data: { queueId: 'q' } }),
      true,
    ],
    ['a change of state', event(1, 'session', { text: 'x' }), false],
    [
      'the answer of a command',
      event(1, 'session', { text: 'x', data: { command: '/status' } }),
      true,
    ],
    ['one without words', event(1, 'session', { data: { command: '/status' } }), false],
    ['a busy folder', event(1, 'session', { data: { reason: 'folder_busy' } }), true],
    ['what was done anyway', event(1, 'command_result', { phase: 'completed' }), false],
    ['a refused request', event(1, 'command_result', { phase: 'failed' }), true],
    ['an echo of the message', event(1, 'tool', { data: { type: 'userMessage' } }), false],
  ])('shows or leaves out %s', (_, one, isShown) => {
    // Each case folds a single event, so one item means shown and none means left out.
    expect(fold([one]).items).toHaveLength(isShown ? 1 : 0)
  })

  test('keeps a refusal apart from the work, and a permission within it', () => {
    const approval = (seq: number, decision: string) =>
      event(seq, 'approval', { phase: 'completed', data: { decision } })
    // The approval with approve_once joins the activity of the command, while the denied one
    // becomes an item of its own.
    expect(
      shapeOf(fold([command(1), approval(2, 'approve_once'), approval(3, 'deny')]).items),
    ).toEqual(['command 1, approval 2', 'approval 3'])
  })

  test('goes on from where it was, and leaves what did not change as it is', () => {
    const events = [asks(1), command(2), says(3), command(4)]
    const before = fold(events)
    // The second call gets the whole history again with one event more, not just the new event.
    const after = fold([...events, command(5)], before)
    expect(shapeOf(after.items)).toEqual([
      'user_message 1',
      'command 2',
      'agent_message 3',
      'command 4, command 5',
    ])
    // Compared by identity, because copies with equal content would pass toEqual and hide that
    // unchanged items were rebuilt.
    expect(after.items.slice(0, 3).every((item, place) => item === before.items[place])).toBe(true)
    // The earlier result must not be changed in place: its last group still ends at command 4
    // after command 5 has joined the new one.
    expect(shapeOf(before.items).at(-1)).toBe('command 4')
  })

  test('forgets what is no longer kept', () => {
    const events = [asks(10), command(20), command(30), command(40), says(50)]
    // The slice drops events 10 and 20, so the group of 20, 30 and 40 loses its first command but
    // not its place.
    const { items } = fold([...events.slice(2), command(60)], fold(events))
    expect(shapeOf(items)).toEqual(['command 30, command 40', 'agent_message 50', 'command 60'])
    // The group keeps the id of its first event even after that event is gone. The timeline uses
    // ids as row keys, so a new id would make it a new row.
    expect(items[0]).toMatchObject({ id: 20 })
    const untold = (seq: number) => event(seq, 'session')
    // The histories overlap only in event 2, which shows nothing, so no item may be left of the
    // forgotten question.
    expect(fold([untold(2), untold(3)], fold([asks(1), untold(2)])).items).toEqual([])
  })

  test('finds the place of an event that comes late', () => {
    // Event 3 is missing at first and then turns up between two that were folded already. It has
    // to join the group of command 2, not follow the message.
    const before = fold([asks(1), command(2), says(4)])
    expect(shapeOf(fold([asks(1), command(2), command(3), says(4)], before).items)).toEqual([
      'user_message 1',
      'command 2, command 3',
      'agent_message 4',
    ])
  })

  test('begins anew with another task, a shorter history, or none', () => {
    const before = fold([asks(1), says(2)])
    // The second call shares event 1 with the first, but under another task id, so the answer from
    // before must not carry over.
    expect(foldTimeline(before, 'other', [asks(1)]).items).toHaveLength(1)
    expect(fold([asks(1)], before).items).toHaveLength(1)
    expect(fold([], before).items).toEqual([])
  })
})

describe('the steps of a group', () => {
  // Keys tell enough here: an item_id where the event has one, otherwise seq- and its number, with
  // the place of the file added for edits.
  const stepsOf = (...events: readonly CodingEvent[]) => activitySteps(events).map(({ key }) => key)
  const plan = (seq: number) => event(seq, 'plan', { data: { plan: [{ step: 'a' }] } })

  test('are what is done, each once, with the last plan', () => {
    const running = command(3, { phase: 'started' })
    const usage = event(4, 'usage')
    // Plan 1 gives way to plan 5, the started command has no line yet, and usage never has one,
    // which leaves two of the five events.
    expect(stepsOf(plan(1), command(2), running, usage, plan(5))).toEqual(['c2', 'seq-5'])
    // It has the item_id of the running command, so both are one item and the line holds the newer
    // event.
    const done = command(9, { item_id: 'c3' })
    expect(activitySteps([running, done])).toEqual([{ kind: 'step', key: 'c3', event: done }])
  })

  test('leave out questions that were answered', () => {
    const asked = event(1, 'approval', { phase: 'pending', data: { approvalId: 'a' } })
    const granted = event(2, 'approval', { phase: 'completed', data: { approvalId: 'a' } })
    expect(stepsOf(asked)).toEqual(['seq-1'])
    // The question goes because its approvalId was answered, and the answer because a completed
    // approval has no line either.
    expect(stepsOf(asked, granted)).toEqual([])
  })

  test('show each file of an edit', () => {
    const data = { changes: [{ path: 'a.ts' }, { path: 'b.ts' }] }
    expect(stepsOf(event(1, 'file_change', { phase: 'completed', data }))).toEqual([
      'seq-1-0',
      'seq-1-1',
    ])
  })
})

describe('turns', () => {
  // With isActive the last turn counts as still open, so its latest message is not taken for an
  // answer.
  const grouped = (events: readonly CodingEvent[], isActive = false) => {
    const { items } = fold(events)
    return groupTimelineTurns(items, finalAnswerSeqs(items, isActive))
  }

  test('fold their work away once they have ended', () => {
    const events = [asks(1), command(2), says(3), command(5), says(46)]
    // Nothing folds while the turn is open: messages 3 and 46 are plain events, with the work
    // between them in view.
    expect(grouped(events, true).map(({ kind }) => kind)).toEqual([
      'event',
      'activity',
      'event',
      'activity',
      'event',
    ])
    // Once it has ended, message 46 is the answer, and message 3 folds away together with both
    // commands. The 45 seconds run from the question to the answer.
    const [, worked, answer] = grouped(events)
    expect(worked).toMatchObject({ kind: 'worked', duration: '45s' })
    expect(answer).toMatchObject({ kind: 'answer', event: { seq: 46 } })
  })

  test('take in work that is told after their answer, with what it changed', () => {
    const diff = event(5, 'diff', { text: 'diff --git a/x b/x' })
    // Question 6 ends the first turn and makes message 3 its answer, although command 4 and the
    // diff came after it. They move in front of the answer as a second group, and are not merged
    // with the first.
    const entries = grouped([asks(1), command(2), says(3), command(4), diff, asks(6), says(7)])
    expect(entries.map(({ kind }) => kind)).toEqual([
      'event',
      'worked',
      'answer',
      'event',
      'answer',
    ])
    expect(entries[1]).toMatchObject({
      items: [{ events: [{ seq: 2 }] }, { events: [{ seq: 4 }, diff] }],
    })
    // The diff reaches the answer only because its group was moved before it: an answer takes the
    // last diff with text from the work collected ahead of it.
    expect(entries[2]).toMatchObject({ diff })
  })

  test('end with what the agent said last, not with the silent end of it', () => {
    // Message 4 has no words and is skipped, so message 2 remains the candidate when the turn
    // ends.
    const entries = grouped([asks(1), says(2), event(3, 'usage'), says(4, '')])
    expect(entries.at(-1)).toMatchObject({ kind: 'answer', event: { seq: 2, text: 'words' } })
  })

  test('show a plan once that was told with a question', () => {
    const plan = event(5, 'plan', { text: 'Mix.\n\nBake.\n\nThat is all.' })
    // Message 3 ends with one line break and the plan goes on after the same words. They still
    // match, since both texts are trimmed and set between blank lines before they are compared.
    // Message 2 is not in the plan and stays.
    const before = [asks(1), says(2, 'Let me see.'), says(3, 'Mix.\n\nBake.\n')]
    const seqs = (events: readonly CodingEvent[]) => grouped(events, true).map(({ id }) => id)
    expect(seqs(before)).toEqual([1, 2, 3])
    expect(seqs([...before, plan])).toEqual([1, 2, 5])
  })

  test('tell how long they took', () => {
    // A finished turn is rounded: 59.6 seconds become a full minute, and 0.4 seconds still count
    // as one. No time at all, or an unknown end, gives an empty text.
    const worked = [400, 59_600, 125_000, 0, Number.NaN].map((end) => formatWorkedDuration(0, end))
    expect(worked).toEqual(['1s', '1m 0s', '2m 5s', '', ''])
    // A running clock rounds down instead, so 59,999 ms is still 59s, and from an hour on the
    // seconds are left out.
    const running = [59_999, 242_000, 3_900_000].map(formatRunningElapsed)
    expect(running).toEqual(['59s', '4m 2s', '1h 5m'])
  })
})
