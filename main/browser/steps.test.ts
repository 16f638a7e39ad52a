/*
 * Runs agent steps against a page of canned answers and checks either the input sent or the
 * refusal. The helper builds a new host for each run, lays the case's answers over defaults for a
 * visible, uncovered element, and collects the parameters of what is sent. One test reads the last
 * of these to see where a click ended; the table expects an error code and message.
 */
import { expect, test } from 'vitest'
import type { BrowserStep } from '../../shared/browser/steps'
import { AgentInput } from './input'
import type { PageRequestKind } from './page-script/types'
import { runStep, type StepHost } from './steps'

const viewport = { width: 1280, height: 800 }
const box = { x: 100, y: 100, width: 50, height: 20 }
/**
 * In view already, so the step goes on to `reach` without turning the wheel.
 */
const located = { found: true, box, shown: true, inViewport: true, viewport }

/** A page that answers each question as it is told. */
async function run(
  step: BrowserStep,
  answers: Partial<Record<PageRequestKind, unknown>> = {},
  coords: 'page' | 'screenshot' = 'page',
) {
  const sent: Readonly<Record<string, unknown>>[] = []
  // Sleeps end at once, and 0.3 + 0.4 × 0.5 = 0.5 aims at the middle of a box, so no run depends
  // on chance.
  const pacing = { sleep: async () => undefined, random: () => 0.5 }
  const host: StepHost = {
    pacing,
    // A kind without an answer gives undefined, so a case that asks for `focusField` or `select`
    // must bring its own. The cast keeps the compiler from checking the replies' shape.
    ask: async ({ kind }) =>
      ({
        viewport,
        locate: located,
        reach: { ok: true, x: 125, y: 110 },
        atPoint: null,
        focusedSecret: { secret: false },
        ...answers,
      })[kind] as never,
    note: () => undefined,
    load: async () => undefined,
    move: async () => undefined,
    withInput: (act) =>
      act(
        new AgentInput(
          { send: async (_method, params) => void sent.push(params as never) },
          pacing,
          { x: 0, y: 0 },
        ),
      ),
  }
  // Fixed, because a middle click is refused only off macOS and Windows; the default would tie
  // that case to the machine.
  await runStep(host, { step, coords, includePage: false }, 'linux')
  return sent
}
const click = (target: { x: number; y: number } | { element: number }): BrowserStep => ({
  action: 'click',
  target,
  button: 'left',
  clicks: 1,
})
const type: BrowserStep = { action: 'type', element: 7, text: 'ab', clear: true, submit: false }

test('Points count in the picture’s pixels where the step says so', async () => {
  const sent = await run(click({ x: 512, y: 300 }), {}, 'screenshot')
  // For a view 1280 wide the scale is 1.25: 512 becomes 640 and 300 becomes 375.
  expect(sent.at(-1)).toMatchObject({ type: 'mouseReleased', x: 640, y: 375 })
  expect((await run(click({ element: 7 }))).at(-1)).toMatchObject({ x: 125, y: 110 })
})

// The view's far edge is already outside: x = 1280 is refused at a width of 1280. The covered
// element gets the same `reach` answer twice, so the second try after revealing it fails too.
test.each<[string, BrowserStep, Partial<Record<PageRequestKind, unknown>>, string, string]>([
  [
    'a press by position on a button',
    click({ x: 5, y: 6 }),
    { atPoint: { id: 3, role: 'button', name: 'Pay' } },
    'bad_request',
    'the point (5, 6) is on button "Pay", element 3; take this step on element 3 instead of by position',
  ],
  [
    'a point out of view',
    click({ x: 1280, y: 0 }),
    {},
    'bad_request',
    "the point (1280, 0) is outside the page's view",
  ],
  [
    'an element that has gone',
    click({ element: 7 }),
    { locate: { found: false } },
    'stale_element',
    'element 7 is no longer on the page',
  ],
  [
    'a press that another control would get',
    click({ element: 7 }),
    { reach: { ok: false, covering: { id: 9, role: 'button', name: 'Pay now' } } },
    'stale_element',
    'element 7 can\'t be reached: a press there would get to button "Pay now", element 9, instead. It is covered or folded away; close or open what hides it first',
  ],
  [
    'the middle button, which pastes',
    { action: 'click', target: { element: 7 }, button: 'middle', clicks: 1 },
    {},
    'bad_request',
    "the agent can't paste the person's selection, which a middle click does on Linux; click with the left or right button",
  ],
  [
    'the person’s clipboard',
    { action: 'press', key: 'Control+v' },
    {},
    'bad_request',
    "the agent can't paste the person's clipboard; type the text instead",
  ],
  [
    'a key by another name',
    { action: 'press', key: 'Return' },
    {},
    'bad_request',
    'unknown key "Return"; name keys as KeyboardEvent.key does, such as "Enter", "ArrowDown" or "Control+a"',
  ],
  [
    'cutting from a password',
    { action: 'press', key: 'Control+x' },
    { focusedSecret: { secret: true } },
    'password_field',
    'the focused field is a secret field; only the person fills it',
  ],
  [
    'typing once the focus has gone',
    type,
    { focusField: { ok: true, selected: false }, typingFocus: { secret: false, inField: false } },
    'stale_element',
    'the focus left element 7, so the rest was not typed; read the page again',
  ],
  [
    'an option that isn’t there',
    { action: 'select', element: 7, values: ['x'] },
    { select: { ok: false, reason: 'no_option', options: ['a', 'b'] } },
    'bad_request',
    'element 7 has no option ["x"]; it has ["a","b"]',
  ],
])('Refuses %s', async (_, step, answers, code, message) => {
  // The message must match in full, so rewording a refusal in the steps means changing its row.
  await expect(run(step, answers)).rejects.toMatchObject({ code, message })
})
