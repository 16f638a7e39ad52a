/*
 * Checks that the sample data, the catalogue and the code that recognises sent messages agree with
 * each other. Prompts are followed through their whole way: a mode may add its instruction, own
 * work is wrapped in fixed sentences, and classifyStartKind has to read the origin back from the
 * result. The last group covers entries in sessionStorage, which expire and can be taken once.
 * Most cases use two real samples of the slides, so a change to that data can show up here.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import catalogue from '../../../../shared/i18n/locales/en/chat.json'
import { readConsoleEntry, takeConsoleHandoff, takeSignupWelcome } from './console-handoff'
import { composeOwnWorkMessage, hasOwnMaterial, matchOwnWorkPrompt } from './own-work'
import { OWN_WORK_INSTRUCTION, OWN_WORK_LEAD } from '../../../../shared/own-work'
import { OWN_WORK_GROUPS } from './own-work-jobs'
import {
  applyTaskModeInstruction,
  exampleSlug,
  findSampleBySlug,
  isStockPrompt,
  plainSampleMatches,
} from './samples'
import { checklistStepsOf, classifyStartKind } from './start-kinds'
import { EXAMPLES_MODE, sampleLabel, sampleUsesOwnData, TASK_MODES } from './task-modes'

/**
 * An unknown id gives EXAMPLES_MODE, so the result is never undefined.
 */
const modeOf = (id: string) => TASK_MODES.find((mode) => mode.id === id) ?? EXAMPLES_MODE
const slides = modeOf('slides')
/**
 * The holes skip three samples: index 0 is a complete one, index 4 a plain one.
 */
const [dashboard, , , , weekly] = slides.samples
// Stops at load with a clear message, and lets the code below use both without checking for
// undefined.
if (!dashboard || !weekly) throw new Error('The samples of the slides are missing')
const instructed = (text: string) => `${text}\n\nCreate a slide presentation.`

test('every sample and job has its text in the catalogue, and a prompt of its own', () => {
  const labels = Object.fromEntries(
    TASK_MODES.map(({ id, samples }) => [id, samples.map(({ label }) => label)]),
  )
  const { taskModes } = catalogue
  // Object.values keeps the order of the JSON file, so a label that moves in only one of the two
  // places fails as well.
  expect(labels).toEqual({
    slides: Object.values(taskModes.slides.samples),
    website: Object.values(taskModes.website.samples),
    apps: Object.values(taskModes.apps.samples),
    spreadsheet: Object.values(taskModes.spreadsheet.samples),
    visualization: Object.values(taskModes.visualization.samples),
    'wide-research': Object.values(taskModes['wide-research'].samples),
    games: Object.values(taskModes.games.samples),
  })
  const jobs = Object.fromEntries(
    OWN_WORK_GROUPS.map(({ id, jobs: own }) => [id, own.map(({ label }) => label)]),
  )
  const inCatalogue = Object.entries(catalogue.ownWork.jobs)
  expect(jobs).toEqual(Object.fromEntries(inCatalogue.map(([id, own]) => [id, Object.values(own)])))

  const prompts = TASK_MODES.flatMap(({ samples }) => samples.map(({ prompt }) => prompt))
  for (const prompt of prompts) {
    // Finds duplicates and prompts that begin another one. If two prompts could start the same
    // text, the shorter would have to begin the longer, so this rule leaves at most one match for
    // a sent message.
    expect(prompts.filter((other) => other.startsWith(prompt))).toEqual([prompt])
  }
  expect(EXAMPLES_MODE.samples.map(sampleLabel)).toEqual([
    'Classic snake game',
    'Neon falling blocks',
    'Show weekly sales activity via heatmap',
    'Build a habit tracker',
    'Build a quote or invoice generator',
    "Draft this week's update from last week's",
    'Review what is on my plate this week',
  ])
  // The heatmap has no flag and takes true from its mode; the invoice sets ownData; the last two
  // are plain, which also counts as own data.
  expect(EXAMPLES_MODE.samples.map(sampleUsesOwnData)).toEqual([
    false,
    false,
    true,
    false,
    true,
    true,
    true,
  ])
})

describe('the instruction of a mode', () => {
  // The columns are the text, the sample placed in the composer before, the expected text and the
  // mode line. One more word turns a complete sample into an own text, while a plain one stays an
  // example even with notes in front.
  test.each([
    ['an own text', 'Our plans', null, instructed('Our plans'), 'appended'],
    ['a sample', dashboard.prompt, dashboard, dashboard.prompt, 'example'],
    ['more than a sample', `${dashboard.prompt} Now.`, dashboard, null, 'appended'],
    ['a sample that was replaced', 'Our plans', dashboard, 'Our plans', 'replaced_example'],
    ['a sample with own material', `${weekly.prompt} Notes`, null, null, 'example'],
    ['its words in another order', `Notes. ${weekly.prompt}`, weekly, null, 'example'],
    ['nothing left of it', 'Notes', weekly, 'Notes', 'replaced_example'],
  ])('with %s', (_, text, placed, expected, modeLine) => {
    const result = applyTaskModeInstruction(slides, text, placed)
    expect(result.modeLine).toBe(modeLine)
    // A null in the table means that only the mode line is checked for that row.
    if (expected) expect(result.text).toBe(expected)
  })

  test('is nothing without a mode, and for examples', () => {
    for (const mode of [null, EXAMPLES_MODE]) {
      expect(applyTaskModeInstruction(mode, 'Hi')).toEqual({ text: 'Hi', modeLine: null })
    }
  })
})

test('a sample with own material is known by half of its words', () => {
  const sample = { label: '', prompt: 'one two three four five six seven eight nine ten' }
  // Five of ten words are just enough, and case and punctuation do not count; four of ten are too
  // few.
  expect(plainSampleMatches(sample, 'ONE, two. three four five!')).toBe(true)
  expect(plainSampleMatches(sample, 'one two three four')).toBe(false)
  // A prompt without any words must match nothing, not even itself, since half of zero words would
  // be met by every text.
  expect(plainSampleMatches({ label: '', prompt: '…' }, '…')).toBe(false)
})

const job = 'Clean up this customer list and flag duplicates.'

// Spaces and punctuation after a stock prompt are no material, but an emoji, letters of another
// script or a single file are.
test.each([
  [job, 0, false],
  [`${job}  …`, 0, false],
  [`${job} 🙂`, 0, true],
  [job, 1, true],
  ['', 0, false],
  ['見積', 0, true],
])('%j with %i files has material: %j', (text, files, expected) => {
  expect(hasOwnMaterial(text, files)).toBe(expected)
})

test('a message with own work is put together, and read back', () => {
  const bare = composeOwnWorkMessage(`${job} `)
  expect(bare).toBe(`${job} ${OWN_WORK_INSTRUCTION}`)
  const free = composeOwnWorkMessage(' a,b ')
  // Text that is no known job goes below the fixed sentences and is trimmed; a known job stands in
  // front of the instruction instead.
  expect(free).toBe(`${OWN_WORK_LEAD} ${OWN_WORK_INSTRUCTION}\n\na,b`)
  // The three characters are 'a,b': neither the fixed sentences nor the outer spaces are counted.
  expect(matchOwnWorkPrompt(free)).toEqual({ job: null, added_chars: 3 })
  // The job alone is not enough; the instruction after it marks a message as own work.
  expect(matchOwnWorkPrompt(job)).toBeNull()
  expect(classifyStartKind(bare)).toEqual({
    start_kind: 'own_work',
    example_id: 'clean-up-this-customer-list-and-flag-duplicates',
    added_chars: 0,
  })
  expect(checklistStepsOf(free)).toEqual(['bring-your-work'])
})

// The mode's instruction is stripped before counting, hence 0 in the second row. In the third the
// space counts too, so ' ab' makes 3.
test.each([
  ['Anything', { start_kind: 'free_text' }],
  [
    instructed(dashboard.prompt),
    { start_kind: 'example', example_id: exampleSlug(dashboard.label), added_chars: 0 },
  ],
  [
    `${weekly.prompt} ab`,
    {
      start_kind: 'example',
      example_id: 'draft-this-week-s-update-from-last-week-s',
      added_chars: 3,
    },
  ],
  [
    'Build me a habit tracker in green',
    { start_kind: 'example', example_id: 'build-a-habit-tracker', added_chars: null },
  ],
])('%s is counted as what it began from', (text, expected) => {
  expect(classifyStartKind(text)).toEqual(expected)
  expect(checklistStepsOf(text)).toEqual(expected.start_kind === 'example' ? ['see-it-work'] : [])
})

test('only texts of the app itself may be thrown away', () => {
  // One added phrase makes a text the person's own, so it must be kept. The empty text is no stock
  // prompt either.
  expect([job, ` ${dashboard.prompt} `, `${job} my list`, ''].map(isStockPrompt)).toEqual([
    true,
    true,
    false,
    false,
  ])
})

describe('what the hosted pages leave behind', () => {
  const now = 1_000_000
  const leave = (key: string, entry: unknown) => sessionStorage.setItem(key, JSON.stringify(entry))
  const handOff = (entry: object) => leave('vekko.consoleHandoff', entry)
  // The entry is exactly 600,000 old at now, the greatest age that still counts.
  const entry = { entrySource: 'console', at: now - 600_000, modeId: 'games' }
  beforeEach(() => sessionStorage.clear())

  test('a sample is found by its slug and taken once', () => {
    handOff({ ...entry, sampleId: 'celestial-merge-2048', start: 'own-work', placement: 'x' })
    const found = findSampleBySlug('games', 'celestial-merge-2048')
    expect(found?.sample.label).toBe('Celestial merge 2048')
    // Reading leaves the entry in place, so the take below still finds it. A sample that is found
    // outweighs the start, which becomes null, and the unknown placement is dropped.
    expect(readConsoleEntry(sessionStorage, now)).toMatchObject({ ...found, start: null })
    expect(takeConsoleHandoff(sessionStorage, now)).toMatchObject({ placement: null })
    expect(takeConsoleHandoff(sessionStorage, now)).toBeNull()
  })

  test('an unknown sample leaves the start; what is old or foreign counts for nothing', () => {
    handOff({ ...entry, sampleId: 'nothing', start: 'own-work' })
    expect(readConsoleEntry(sessionStorage, now)).toMatchObject({ sample: null, start: 'own-work' })
    // One more than 600,000 is too old, although the same entry was accepted a line earlier.
    expect(readConsoleEntry(sessionStorage, now + 1)).toBeNull()
    handOff({ ...entry, entrySource: 'elsewhere' })
    expect(readConsoleEntry(sessionStorage, now)).toBeNull()
  })

  test('a welcome is told once, while it is fresh', () => {
    leave('vekko.signupWelcome', { from: 'desktop', at: now })
    expect(takeSignupWelcome(sessionStorage, now + 600_000)).toBe('desktop')
    // Null because the first call removed the entry, not because of its age: at now it would be
    // fresh. It has to be left again for the next check.
    expect(takeSignupWelcome(sessionStorage, now)).toBeNull()
    leave('vekko.signupWelcome', { from: 'desktop', at: now })
    expect(takeSignupWelcome(sessionStorage, now + 600_001)).toBeNull()
  })
})
