/*
 * Checks how the events of one turn are folded into its activity: the steps on show, the text of
 * the answer, the first take and the way the turn ended. Small builders make the events, and a
 * fold applies them in order, from an empty record or from one that an earlier fold returned.
 * Going on from an earlier record lets a test look at the same turn before and after an event. The
 * clock of each fold starts again at zero, so times are compared just where an event brings its
 * own. Most results are read as one short line for each step, with a mark on those that still run.
 */
import { describe, expect, test } from 'vitest'
import { CLEARED_FIRST_TAKE } from './reducer/body'
import {
  answerOf,
  applyTurnEvent,
  createTurnActivity,
  preAnswerTextOf,
  resolveArtifactPath,
  settleRoundText,
  stepTitle,
  thoughtSummary,
  visibleFirstTake,
} from './turn-activity'
import { answerFigureSources } from './turn-replay'
import type { TurnActivity, TurnStep, TurnStreamEvent } from './types'

/** Each event happens a millisecond after the one before. */
const fold = (events: readonly TurnStreamEvent[], from = createTurnActivity()): TurnActivity =>
  events.reduce((activity, event, index) => applyTurnEvent(activity, event, () => index), from)

/**
 * The event names no harness, so the usual rules decide between note and answer. One case below
 * adds a harness to this same event to switch them off.
 */
const created: TurnStreamEvent = {
  type: 'response.created',
  response: { id: 'resp_1' },
  conversation_id: 'c1',
}
/**
 * The text stands for all that was written in the turn, notes included, and not for the answer
 * alone.
 */
const completed = (text = ''): TurnStreamEvent => ({
  type: 'response.completed',
  response: { output: [{ content: [{ text }] }] },
})
const write = (delta: string): TurnStreamEvent => ({ type: 'response.output_text.delta', delta })
const take = (delta: string): TurnStreamEvent => ({ type: 'response.first_take.delta', delta })
/**
 * The fields come last, so a case can add to the event or replace what the builder sets.
 */
const work = (role: string, fields: object = {}): TurnStreamEvent => ({
  type: 'response.in_progress',
  thought_role: `thought.${role}`,
  ...fields,
})
/**
 * Two calls with the defaults speak of the same tool use, so a case that needs separate tools has
 * to pass ids.
 */
const tool = (id = 't1', content = 'Read'): TurnStreamEvent =>
  work('tool_call.start', { tool_use_id: id, content })

/**
 * A step that has not completed gets "… " before its label. An added message has an empty label,
 * which leaves the blank at the end of "Addon ".
 */
const shown = ({ steps }: TurnActivity) =>
  steps.map((step) => `${step.badge} ${step.status === 'completed' ? '' : '… '}${step.label}`)
/**
 * Takes the last step with the badge, which matters where a tool leaves several progress steps.
 */
const stepOf = (activity: TurnActivity, badge: TurnStep['badge']) =>
  activity.steps.findLast((step) => step.badge === badge)

describe('what the agent writes', () => {
  // The word and its blank are five characters, so the length must be a multiple of five. Where a
  // case needs one character more, it pads with an x, which also keeps the text from ending in a
  // blank: 160 words and the x make 801.
  const long = (length: number) => 'word '.repeat(length / 5)

  // Whether text is a note or the answer is decided while it still arrives. An opening needs more
  // than 800 characters, and text after a tool needs more than 280 or a blank line. A list settles
  // it at once in both places, but "2.5" at the start of a line must not pass for a numbered one.
  test.each([
    ['a short opening is a note', [write('Let me look.')], ''],
    ['so is a long one, up to 800 characters', [write(long(795))], ''],
    ['a longer one answers', [write(long(800).padEnd(801, 'x'))], 'answer'],
    ['after a tool 280 characters do', [tool(), write(long(280).padEnd(281, 'x'))], 'answer'],
    ['and so does a blank line', [tool(), write('One.\n\nTwo.')], 'answer'],
    ['which is none in an opening', [write('One.\n\nTwo.')], ''],
    ['a list answers at once', [write('These:\n- one')], 'answer'],
    ['a number with a point is no list', [write('It costs\n2.5 euros')], ''],
    [
      'a direct agent always answers',
      [{ ...created, harness: 'brisel-direct' }, write('Hi')],
      'answer',
    ],
    ['blank text is nothing yet', [write('\n\n')], ''],
  ])('%s', (_name, events, answer) => {
    const activity = fold(events)
    expect(activity.bodyIsAnswer).toBe(answer !== '')
    // One of the two is empty and the other holds the whole text, so nothing is lost or told
    // twice, whichever way the choice fell.
    expect(answerOf(activity) + preAnswerTextOf(activity)).toBe(activity.bodyText)
  })

  test('is a note when a tool follows, and the answer when the turn ends', () => {
    const before = fold([created, write('Let me '), write('look.')])
    expect(shown(before)).toEqual(['Note … Let me look.'])
    const after = fold([tool(), write('Found it.')], before)
    expect(shown(after)).toEqual(['Note Let me look.', 'Tool … Read', 'Note … Found it.'])
    // The final text repeats the note in front of the answer. The part that had already become a
    // note must be left out, and the last note goes from the steps because its text is now the
    // answer.
    const done = fold([completed('Let me look.Found it.')], after)
    expect(shown(done)).toEqual(['Note Let me look.', 'Tool Read'])
    expect(answerOf(done)).toBe('Found it.')
  })

  test('stays one note when somebody adds a message meanwhile', () => {
    const addon = { type: 'response.addon', state: 'added', addon_id: 'a1', text: 'And cake' }
    const activity = fold([write('I will'), addon, write(' look.')])
    // The second piece joins the note that stands above the added message, so the last step in the
    // list is not always the one that grows.
    expect(shown(activity)).toEqual(['Note … I will look.', 'Addon '])
    expect(shown(fold([tool()], activity))).toEqual(['Note I will look.', 'Addon ', 'Tool … Read'])
    // At the end the open note turns into the answer, although another step stands below it.
    expect(shown(fold([completed()], activity))).toEqual(['Addon '])
  })

  test('maps to its places in all that was written', () => {
    // "Note." fills the places 0 to 5 and "# Ten: 10" the places 5 to 14. The first figure starts
    // at 12 in the whole text, which is 12 - 5 = 7 in the answer. The second lies within the note
    // and is left out.
    const start = [created, write('Note.'), tool(), write('# Ten: 10')]
    const figures = {
      type: 'response.figure_sources',
      steps: [{ tool_use_id: 't1', kind: 'file' }],
      figures: [
        { start: 12, end: 14, text: '10', origin: 'step', sources: [{ tool_use_id: 't1' }] },
        { start: 0, end: 4, text: 'Note', origin: 'none' },
      ],
    }
    const activity = fold([...start, figures, completed('Note.# Ten: 10')])
    expect(activity.bodyTextMap).toEqual({ sourceLength: 14, ranges: [[5, 14]] })
    expect(answerFigureSources(activity)?.figures).toMatchObject([{ start: 7, end: 9, text: '10' }])
    // The places fit one text alone, so a different answer gets no figures instead of wrong ones.
    expect(answerFigureSources({ ...activity, answerText: 'Another text' })).toBeNull()
  })

  test('can be taken back and put in front of', () => {
    const restore = (text: string) => ({ type: 'response.answer_restore', text })
    // The restored text goes in front of what is there: 2 and 5 characters make a source of 7, all
    // of it answer.
    const activity = fold([write('hello'), restore('> ')])
    expect(activity).toMatchObject({
      bodyText: '> hello',
      bodyIsAnswer: true,
      bodyTextMap: { sourceLength: 7, ranges: [[0, 7]] },
    })
    // After the reset the map starts from nothing again, so "Anew" covers 0 to 4. It stays an
    // answer, although so short a text would be a note at the opening of a turn.
    const reset = fold([{ type: 'response.answer_reset' }, write('Anew')], activity)
    expect(answerOf(reset)).toBe('Anew')
    expect(reset.bodyTextMap).toEqual({ sourceLength: 4, ranges: [[0, 4]] })
    // Text that was still a note is taken back as well, along with its step.
    const asNote = fold([write('Hm.'), { type: 'response.answer_reset' }])
    expect(asNote).toMatchObject({ steps: [], bodyText: '' })
    // The two restored characters push everything else along: the answer moves from 5 to 8 on to 7
    // to 10. The note between them belongs to neither range, so the map needs two.
    const behindTool = fold([write('Note.'), tool(), write('# A'), restore('ab')])
    expect(behindTool.bodyTextMap.ranges).toEqual([
      [0, 2],
      [7, 10],
    ])
  })
})

describe('the first take', () => {
  test('gives way to the answer, and comes back when that was a note', () => {
    // A note does not hide the first take. Its step carries a phrase to be shown in place of its
    // label, and the title is that phrase.
    const early = fold([created, take('Probably '), take('10.'), write('I will check.')])
    expect(visibleFirstTake(early.firstTake)?.text).toBe('Probably 10.')
    const phrase = early.steps[0]?.standIn ?? ''
    expect(phrase).toMatch(/…$/)
    expect(early.steps.map(stepTitle)).toEqual([phrase])

    // The new line makes the text a list and thereby an answer, which clears the first take. The
    // comparison is by identity, so the shared constant itself has to be set.
    const answered = fold([write('\n- 11')], early)
    expect(answered.firstTake).toBe(CLEARED_FIRST_TAKE)
    // A tool shows that the text was a note after all. The first take returns, and the step gets
    // the same phrase as before, so its title does not change. The 13 and 5 characters still count
    // as source, but no range belongs to an answer.
    const mistaken = fold([tool()], answered)
    expect(mistaken.firstTake?.text).toBe('Probably 10.')
    expect(mistaken.steps[0]).toMatchObject({ label: 'I will check.\n- 11', standIn: phrase })
    expect(mistaken.bodyTextMap).toEqual({ sourceLength: 18, ranges: [] })
  })

  // Clearing ends the first take without removing it: "a" stays and "b" is dropped. A question to
  // the user takes it off the screen, and after the end of the turn none can begin.
  test.each([
    ['ended', [take('a'), { type: 'response.first_take.cleared' }, take('b')], 'a'],
    [
      'followed by a question',
      [take('a'), { type: 'response.ask_user', question_id: 'q' }],
      undefined,
    ],
    ['after the end', [completed(), take('a')], undefined],
  ])('takes no more text when %s', (_name, events, text) => {
    expect(visibleFirstTake(fold(events).firstTake)?.text).toBe(text)
  })
})

describe('tools', () => {
  test('tell how they go, and what came of them', () => {
    const progress = (content: string) =>
      work('tool_call.progress', { tool_use_id: 't1', tool_name: 'Search', content })
    // The page came when the tool already ran.
    const running = fold([write('Hm.'), progress('Opening'), progress('Reading')])
    // Progress alone is enough to make the tool's step, named by the tool. Each new progress
    // completes the one before.
    expect(shown(running)).toEqual([
      'Note Hm.',
      'Tool … Search',
      'ToolProgress Opening',
      'ToolProgress … Reading',
    ])
    // The seconds become whole milliseconds, 1234.6 rounded to 1235, and an output of 3000
    // characters is cut to 2048. The failure marks both the tool and its last progress.
    const end = { tool_use_id: 't1', ok: false, eta_seconds: 1.2346, content: 'x'.repeat(3000) }
    const ended = fold([work('tool_call.end', end)], running)
    expect(stepOf(ended, 'ToolProgress')).toMatchObject({
      status: 'completed',
      cellStatus: 'error',
    })
    expect(stepOf(ended, 'Tool')).toMatchObject({ cellStatus: 'error', executionDurationMs: 1235 })
    expect(stepOf(ended, 'Tool')?.output).toHaveLength(2048)
  })

  // Up to 70 characters stay whole, while 71 are cut to 67 and an ellipsis. An empty path is
  // passed over for the query, of which the first line is used. An argument that is not among the
  // telling ones adds nothing.
  test.each([
    [{ command: 'a'.repeat(70) }, `Run: ${'a'.repeat(70)}`],
    [{ command: 'a'.repeat(71) }, `Run: ${'a'.repeat(67)}…`],
    [{ path: '', query: 'rye\nflour' }, 'Run: rye'],
    [{ other: 'x' }, 'Run'],
  ])('are named by what they were called for: %j', (args, label) => {
    expect(shown(fold([work('tool_call.start', { content: 'Run', args })]))).toEqual([
      `Tool … ${label}`,
    ])
  })

  test('show each image that they made once', () => {
    const result = (images: readonly object[]) =>
      work('tool_call.result', {
        tool_name: 'generate_image',
        tool_use_id: 't1',
        content: '{"mime_type":"image/png","width":64,"prompt":"a cat"}',
        generated_images: images,
      })
    // The text file is no image and gets no step. The second result repeats a.png, which is not
    // shown again, and adds c.png.
    const two = [{ path: 'out/a.png' }, { path: 'out/b.txt', mime_type: 'text/plain' }]
    const activity = fold([result(two), result([{ path: 'out/a.png' }, { path: 'c.png' }])])
    expect(shown(activity)).toEqual(['Image a.png', 'Image c.png'])
    // What the content tells of the image goes into the data of the step, and a measure that it
    // lacks is null.
    expect(activity.steps[0]?.data).toMatchObject({ width: 64, height: null, prompt: 'a cat' })
  })

  test('keep ids of their own when a step is taken away', () => {
    const addon = (state: string) => ({ type: 'response.addon', state, addon_id: 'a', text: 'x' })
    const steps = fold([tool('1'), addon('added'), tool('2')]).steps
    // Two of three steps remain. An id made from the number of steps would now repeat the one that
    // the third step got, when two stood before it.
    const later = fold([tool('3')], { ...createTurnActivity(), steps: steps.toSpliced(1, 1) })
    expect(new Set(later.steps.map(({ id }) => id)).size).toBe(3)
  })
})

describe('pieces of code', () => {
  const id = { tool_use_id: 's1' }

  test('show what they do and what they printed, even cut short', () => {
    // The text breaks off inside the code, so it is no whole JSON. The description before it is
    // complete and must be read with its escaped quotes.
    const cell = '{"one_line_description":"Count \\"loaves\\"","code":"print(1'
    const started = fold([
      write('A few lines will do.'),
      work('scratchpad.start', id),
      work('scratchpad.end', { ...id, content: cell }),
      work('progress', { ...id, phase: 'scratchpad_start' }),
    ])
    // The end event brings the code and not its result, so the script still runs after it.
    expect(shown(started)).toEqual(['Note A few lines will do.', 'Script … Count "loaves"'])
    const ended = fold(
      [work('scratchpad.result', { ...id, content: '{"stdout":"47\\n","stderr":"w' })],
      started,
    )
    // Complete fields are saved from both cut texts: the printed 47 and the description. The code
    // never reached its closing quote and becomes null. The mark for truncation tells a reader
    // that more was there.
    expect(stepOf(ended, 'Script')).toMatchObject({
      status: 'completed',
      cellStatus: 'ok',
      output: '47\n',
      result: { _truncated: true },
      data: { one_line_description: 'Count "loaves"', code: null, _truncated: true },
    })
  })

  // A status in the event is taken as it is. Without one the content decides: a killed cell counts
  // as a timeout, another error as an error, and no error as ok.
  test.each([
    [{ cell_status: 'timeout' }, 'timeout'],
    [{ content: '{"error":"Cell killed"}' }, 'timeout'],
    [{ content: '{"error":"NameError"}' }, 'error'],
    [{ content: '{}' }, 'ok'],
  ])('end as %j says', (fields, cellStatus) => {
    const ended = fold([
      work('scratchpad.start', id),
      work('scratchpad.result', { ...id, ...fields }),
    ])
    expect(ended.steps).toMatchObject([{ cellStatus }])
  })

  test('do not end each other', () => {
    // The id belongs to no step. Falling back on the script that happens to run would end the
    // wrong one.
    const other = work('progress', { tool_use_id: 'unknown', phase: 'scratchpad_done' })
    expect(fold([work('scratchpad.start', id), other]).steps).toMatchObject([
      { status: 'in_progress' },
    ])
  })
})

describe('thoughts and waits', () => {
  const reason = (content: string) => work('progress', { subtype: 'reasoning', content })
  const wait = (phase: string) => work('progress', { phase })

  // Thoughts and waits share one place. A wait gives way to the next event, even an unknown one,
  // but an added message comes from outside the model's work and leaves it standing. A thought
  // after a wait starts afresh, so the waiting text does not become its beginning.
  test.each([
    ['thoughts grow', [reason('One '), reason('two')], 'One two'],
    [
      'a wait for the model ends with whatever comes',
      [wait('model_wait'), { type: 'unknown' }],
      undefined,
    ],
    [
      'but not with an added message',
      [wait('model_wait'), { type: 'response.addon' }],
      'Waiting for the model',
    ],
    ['a wait is no beginning of a thought', [wait('rate_limited'), reason('So')], 'So'],
    ['text ends a thought', [reason('One'), write('Hi')], undefined],
  ])('%s', (_name, events, text) => {
    expect(fold(events).currentThought?.text).toBe(text)
  })

  test('are summed up by their last line', () => {
    // Blank lines at the end are skipped. Where nothing but blanks is left, a fixed word stands
    // in, and 81 characters are cut to 77 and an ellipsis.
    expect(thoughtSummary('First.\nThen this.\n\n')).toBe('Then this.')
    expect(thoughtSummary(' \n')).toBe('Reasoning…')
    expect(thoughtSummary('x'.repeat(81))).toBe(`${'x'.repeat(77)}…`)
  })
})

test('the browser is shown opening pages', () => {
  const act = (content: string) => work('progress', { tool_use_id: 'b1', content })
  const activity = fold([
    { type: 'response.browser_session_opened', session_id: 's/1' },
    { type: 'response.browser_session_opened', session_id: 's1' },
    { type: 'response.browser_session_opened', session_id: 's1' },
    act('browser'),
    act('{"action":"run","step":{"action":"navigate","url":"https://www.mill.example/a"}}'),
  ])
  expect(shown(activity)).toEqual([
    'Browser Opened the browser',
    'BrowserAction … Opening mill.example',
  ])
  // This event has no content. The id alone finds the step to complete.
  const done = fold([work('progress', { tool_use_id: 'b1', phase: 'tool_done' })], activity)
  expect(stepOf(done, 'BrowserAction')?.status).toBe('completed')
})

test('what was made and asked appears once', () => {
  const artifact = { slug: 'menu', title: 'Menu', file_path: 'menu.html', extra: 1 }
  // The second option is a bare string and not a record with a value, so it is missing from the
  // options that are kept.
  const ask = { type: 'response.ask_user', question_id: 'q1', options: [{ value: 'a' }, 'b'] }
  const events: readonly TurnStreamEvent[] = [
    { type: 'response.artifact_created', artifact },
    { type: 'response.skill_created', skill: { slug: 'bake', name: 'Bake' } },
    { type: 'response.connector_drafted', connector: { connector_id: 'mill' } },
    ask,
  ]
  // All events are told twice, as after a stream that is read again, and each thing still has one
  // step.
  const activity = fold([...events, ...events])
  expect(shown(activity)).toEqual([
    'Artifact Menu',
    'Skill Bake',
    'Connector mill',
    'AskUser … Question for you',
  ])
  // The file path is stored as the path, and fields that the step does not know of are kept.
  expect(activity.steps[0]?.data).toMatchObject({ path: 'menu.html', action: 'artifact', extra: 1 })
  const answer = { type: 'response.ask_user_answered', question_id: 'q1', values: ['a'] }
  // The event did not say how many options may be chosen or whether free text is allowed, so
  // defaults are filled in. The answer is added to the question's own step.
  expect(stepOf(fold([answer], activity), 'AskUser')?.data).toMatchObject({
    options: [{ value: 'a' }],
    select: 'one',
    allow_custom: true,
    answer: { status: 'answered', values: ['a'], text: '' },
  })
})

describe('the end of a turn', () => {
  test.each<[TurnStreamEvent, Partial<TurnActivity>]>([
    [completed(), { status: 'done', incompleteReason: null }],
    [
      {
        type: 'response.completed',
        assistant_message_id: 'm1',
        response: { status: 'incomplete', incomplete_details: { reason: 'max_tool_rounds' } },
      },
      { status: 'done', incompleteReason: 'max_tool_rounds', assistantMessageId: 'm1' },
    ],
    [{ type: 'response.cancelled' }, { status: 'done', incompleteReason: 'user_stopped' }],
    [
      { type: 'response.failed', code: 'token_limit' },
      { status: 'error', error: 'Response failed', errorCode: 'token_limit' },
    ],
  ])('%j', (event, expected) => {
    // The time that the event brings is used instead of the fold's clock, for the turn and for the
    // step it closes. "Half" would be a note after a tool, but every ending makes it the answer,
    // even a failure, and so the tool is the one step left.
    const activity = fold([created, tool(), write('Half'), { ...event, at_ms: 99 }])
    expect(activity).toMatchObject({ ...expected, endedAt: 99, bodyIsAnswer: true })
    expect(activity.steps).toMatchObject([{ status: 'completed', completedAt: 99 }])
  })

  test('keeps what was written when the connection broke', () => {
    const { steps, bodyText } = fold([tool(), write('Half an')])
    const row = { role: '_streaming', steps, _roundText: bodyText } as const
    // The open note leaves the steps and its text becomes the content, so it does not appear in
    // both.
    expect(settleRoundText(row)).toEqual({
      role: '_streaming',
      steps: [steps[0]],
      content: 'Half an',
    })
    // Content that is already there wins. The steps stay as they were, and the text of the round
    // is dropped.
    expect(settleRoundText({ ...row, content: 'All' })).toEqual({
      role: '_streaming',
      steps,
      content: 'All',
    })
  })
})

// Callers can tell by identity that nothing has changed, so an event without effect must not give
// back an equal copy. The list holds values that are no events, events that lack a needed field,
// and events for a step that is not there.
test('what changes nothing gives back the same record', () => {
  const activity = fold([created, tool()])
  const nothing: readonly unknown[] = [
    null,
    'text',
    { type: 'response.artifact_check' },
    { type: 'response.output_text.delta', delta: 5 },
    { type: 'response.browser_session_opened' },
    { type: 'response.ask_user_answered', question_id: 'q' },
    { type: 'response.figure_sources' },
    work('tool_call.end', { tool_use_id: 'other' }),
    work('scratchpad.result', { tool_name: 'generate_image', content: '{"error":"no"}' }),
    work('unknown'),
  ]
  for (const event of nothing) {
    // The cast lets through values that the type forbids, such as null and plain text.
    expect(applyTurnEvent(activity, event as TurnStreamEvent)).toBe(activity)
  }
})

// Backslashes count as slashes, and the root may end with one or not. The root must match whole
// folder names, so project2 does not lie in project. A path that climbs out with ".." gives null,
// and so does one that names the root itself and no file in it.
test.each([
  ['out/a.png', '', 'out/a.png'],
  ['/home/p/out\\a.png', '/home/p/', 'out/a.png'],
  ['C:\\p\\a.png', 'C:/p', 'a.png'],
  ['/home/other/a.png', '/home/p', null],
  ['/home/project2/a.png', '/home/project', null],
  ['out/../../a.png', '/home/p', null],
  ['./', '/home/p', null],
])('a made file at %s lies in %s at %s', (path, root, inside) => {
  expect(resolveArtifactPath(path, root)).toBe(inside)
})
