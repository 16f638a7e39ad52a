import { BridgeError } from '../../shared/browser/contract'
import type { BrowserStep, StepRequest, StepTarget } from '../../shared/browser/steps'
import type { Point } from '../../shell/types'
import type { AgentInput, Pacing } from './input'
import { BACKSPACE, editsText, parseKeyCombo, pastes, PRESS_ENTER } from './input-keys'
import type {
  Aim,
  Box,
  PageReply,
  PageRequest,
  PageRequestKind,
  ViewportSize,
} from './page-script/types'
import { screenshotScale } from './screenshot'

/** What a step needs of its tab. Each ends with `human_in_control` once the person takes over. */
export interface StepHost {
  readonly pacing: Pacing
  ask<K extends PageRequestKind>(request: PageRequest<K>): Promise<PageReply<K>>
  load(url: string): Promise<void>
  move(how: 'back' | 'forward' | 'reload'): Promise<void>
  /** Tells the agent what it wouldn't see in the page. */
  note(text: string): void
  withInput(run: (input: AgentInput) => Promise<void>): Promise<void>
}

type StepOf<Action extends BrowserStep['action']> = Extract<
  BrowserStep,
  { readonly action: Action }
>

const SCROLL_AGAIN_MS = 150
const SCROLL_ROUNDS = 3
/** Further than that nobody turns the wheel: in a long page it would take more time than a step has. */
const FURTHEST_WHEEL_PX = 10_000

/** How often a press follows a page that moves under the pointer. */
const POINT_ROUNDS = 3
const NEAR_PX = 4

const calledBy = ({ role, name }: { readonly role: string; readonly name: string }) =>
  name === '' ? role : `${role} ${JSON.stringify(name)}`
const stale = (id: number, why: string) => new BridgeError('stale_element', `element ${id} ${why}`)
const bad = (message: string) => new BridgeError('bad_request', message)
const gone = (id: number) => stale(id, 'is no longer on the page')

/** Carries out one step of the agent as a person would. */
export async function runStep(
  host: StepHost,
  { step, coords }: StepRequest,
  platform: NodeJS.Platform = process.platform,
): Promise<void> {
  switch (step.action) {
    case 'navigate':
      return host.load(step.url)
    case 'back':
    case 'forward':
    case 'reload':
      return host.move(step.action)
    case 'wait':
      await host.pacing.sleep(step.ms)
      return
    case 'select':
      return choose(host, step)
    case 'click':
      if (step.button === 'middle' && platform !== 'darwin' && platform !== 'win32')
        throw bad(
          "the agent can't paste the person's selection, which a middle click does on Linux; click with the left or right button",
        )
      return host.withInput(async (input) =>
        input.click(await pressPoint(host, input, step.target, coords), step.button, step.clicks),
      )
    case 'hover':
      return host.withInput(async (input) =>
        input.moveTo(await pressPoint(host, input, step.target, coords)),
      )
    case 'drag':
      return host.withInput(async (input) => {
        const from = await pressPoint(host, input, step.from, coords)
        await input.drag(from, await pointOn(host, input, step.to, coords))
      })
    case 'scroll':
      return host.withInput((input) => scroll(host, input, step))
    case 'type':
      return host.withInput((input) => type(host, input, step))
    case 'press':
      return press(host, step)
  }
}

const centreOf = ({ width, height }: ViewportSize): Point => ({ x: width / 2, y: height / 2 })

/** Anywhere near the middle, as shares of a box's width and height. */
type Somewhere = readonly [number, number]
const somewhere = (pacing: Pacing): Somewhere => [
  0.3 + 0.4 * pacing.random(),
  0.3 + 0.4 * pacing.random(),
]

/** What can be seen of an element, scrolled to as a person scrolls. */
async function bringIntoView(host: StepHost, input: AgentInput, id: number): Promise<Box> {
  const locate = async (reveal: boolean) => {
    const seen = await host.ask({ kind: 'locate', id, reveal })
    if (seen.found) input.stayWithin(seen.viewport)
    return seen
  }
  let seen = await locate(false)
  for (let round = 0; round < SCROLL_ROUNDS && isOutside(seen); round += 1) {
    const { box, viewport } = seen
    const centre = centreOf(viewport)
    const [dx, dy] = [box.x + box.width / 2 - centre.x, box.y + box.height / 2 - centre.y]
    if (Math.max(Math.abs(dx), Math.abs(dy)) > FURTHEST_WHEEL_PX) break
    await input.wheel(centre, dx, dy)
    await host.pacing.sleep(SCROLL_AGAIN_MS)
    seen = await locate(false)
  }
  // What scrolls may be a part of the page.
  if (isOutside(seen)) seen = await locate(true)
  if (!seen.found) throw gone(id)
  if (!seen.shown) throw stale(id, 'is not visible')
  const { box, viewport } = seen
  const [left, right] = [Math.max(0, box.x), Math.min(viewport.width, box.x + box.width)]
  const [top, bottom] = [Math.max(0, box.y), Math.min(viewport.height, box.y + box.height)]
  if (right <= left || bottom <= top) throw stale(id, 'is outside the view')
  return { x: left, y: top, width: right - left, height: bottom - top }
}

const pointIn = ({ x, y, width, height }: Box, [across, down]: Somewhere): Point => ({
  x: x + width * across,
  y: y + height * down,
})

const pointOn = (
  host: StepHost,
  input: AgentInput,
  target: StepTarget,
  coords: StepRequest['coords'],
  within: Somewhere = somewhere(host.pacing),
): Promise<Point> =>
  'element' in target
    ? freePoint(host, input, target.element, within)
    : freePlace(host, input, target, coords)

/** A point where a press gets to the element itself: others may lie over it, and it may be folded away. */
async function freePoint(
  host: StepHost,
  input: AgentInput,
  id: number,
  at: Somewhere,
): Promise<Point> {
  await bringIntoView(host, input, id)
  const seen = await host.ask({ kind: 'reach', id, at })
  if (seen.ok) return seen
  // It may lie under a bar at the edge of the view, or just unfold.
  await host.ask({ kind: 'locate', id, reveal: true })
  await host.pacing.sleep(SCROLL_AGAIN_MS)
  const again = await host.ask({ kind: 'reach', id, at })
  if (again.ok) return again
  const covering = seen.covering ?? again.covering
  const other = covering
    ? `${calledBy(covering)}${covering.id === null ? '' : `, element ${covering.id},`}`
    : 'something else'
  throw stale(
    id,
    `can't be reached: a press there would get to ${other} instead. It is covered or folded away; close or open what hides it first`,
  )
}

/** Leads the pointer to where a press is meant to go. What it meets on its way may open, and move the page. */
async function pressPoint(
  host: StepHost,
  input: AgentInput,
  target: StepTarget,
  coords: StepRequest['coords'],
): Promise<Point> {
  const within = somewhere(host.pacing)
  const find = () => pointOn(host, input, target, coords, within)
  let at = await find()
  for (let round = 0; round < POINT_ROUNDS; round += 1) {
    await input.moveTo(at)
    const before = at
    at = await find()
    if (isNear(before, at)) break
  }
  return at
}

const isNear = (one: Point, other: Point) => Math.hypot(one.x - other.x, one.y - other.y) < NEAR_PX

type Located = Extract<PageReply<'locate'>, { readonly found: true }>
const isOutside = (seen: PageReply<'locate'>): seen is Located =>
  seen.found && seen.shown && !seen.inViewport

const pointInPage = (
  { x, y }: Point,
  coords: StepRequest['coords'],
  { width }: ViewportSize,
): Point => {
  const scale = coords === 'screenshot' ? screenshotScale(width) : 1
  return { x: x * scale, y: y * scale }
}

/** What a step names, where it names anything. */
function targetOf(step: BrowserStep): StepTarget | null {
  if ('target' in step) return step.target
  if ('from' in step) return step.from
  return 'element' in step && step.element !== undefined ? { element: step.element } : null
}

/** What a step would act on, so that the person can be asked before it is taken. */
export async function aimOf(
  ask: StepHost['ask'],
  { step, coords }: Pick<StepRequest, 'step' | 'coords'>,
): Promise<Aim> {
  const target = targetOf(step)
  if (!target || 'element' in target) return { id: target?.element }
  const viewport = await ask({ kind: 'viewport' })
  return { point: pointInPage(target, coords, viewport) }
}

async function freePlace(
  host: StepHost,
  input: AgentInput,
  target: Point,
  coords: StepRequest['coords'],
): Promise<Point> {
  const viewport = await host.ask({ kind: 'viewport' })
  input.stayWithin(viewport)
  const at = pointInPage(target, coords, viewport)
  const named = `the point (${target.x}, ${target.y})`
  if (at.x >= viewport.width || at.y >= viewport.height)
    throw bad(`${named} is outside the page's view`)
  // Whether a step may be taken is judged by the element that it names.
  const control = await host.ask({ kind: 'atPoint', ...at })
  if (control) {
    const { id } = control
    throw bad(
      `${named} is on ${calledBy(control)}, element ${id}; take this step on element ${id} instead of by position`,
    )
  }
  return at
}

async function choose(
  host: StepHost,
  { element: id, values }: Pick<StepOf<'select'>, 'element' | 'values'>,
): Promise<void> {
  const answer = await host.ask({ kind: 'select', id, values })
  if (answer.ok) return
  switch (answer.reason) {
    case 'not_found':
      throw gone(id)
    case 'secret':
      throw secretField(`element ${id}`)
    case 'not_select':
      throw bad(`element ${id} is not a list box; click its option instead`)
    case 'single':
      throw bad(`element ${id} takes one value`)
    case 'no_option': {
      const options = JSON.stringify(answer.options)
      throw bad(`element ${id} has no option ${JSON.stringify(values)}; it has ${options}`)
    }
  }
}

const DIRECTIONS = { up: [0, -1], down: [0, 1], left: [-1, 0], right: [1, 0] } as const

async function scroll(
  host: StepHost,
  input: AgentInput,
  { direction, amount, element }: StepOf<'scroll'>,
): Promise<void> {
  const at =
    element === undefined
      ? centreOf(await host.ask({ kind: 'viewport' }))
      : pointIn(await bringIntoView(host, input, element), somewhere(host.pacing))
  const [dx, dy] = DIRECTIONS[direction]
  await input.wheel(at, dx * amount, dy * amount)
}

const secretField = (which: string) =>
  new BridgeError('password_field', `${which} is a secret field; only the person fills it`)

function focusRefusal(id: number, reason: 'not_found' | 'secret' | 'not_text' | 'unfocusable') {
  if (reason === 'not_found') return gone(id)
  if (reason === 'secret') return secretField(`element ${id}`)
  if (reason === 'not_text') return bad(`element ${id} is not a text field`)
  return stale(
    id,
    "can't take the focus, so its keys would go elsewhere; it may be disabled or hidden",
  )
}

async function type(
  host: StepHost,
  input: AgentInput,
  { element: id, text, clear, submit }: StepOf<'type'>,
): Promise<void> {
  const focused = await host.ask({ kind: 'focusField', id, select: clear })
  if (!focused.ok) throw focusRefusal(id, focused.reason)
  const { example, is_code: isCode } = focused
  /** The page, or a line break that was typed, may have moved the focus. */
  const check = async () => {
    const { secret, inField } = await host.ask({ kind: 'typingFocus', id })
    if (secret) throw secretField('the focused field')
    if (!inField)
      throw new BridgeError(
        'stale_element',
        `the focus left element ${id}, so the rest was not typed; read the page again`,
      )
  }
  if (focused.selected || (isCode && clear)) {
    await check()
    if (isCode) await input.selectAll()
    await input.press(BACKSPACE)
  }
  const takesWhole = isCode || example !== undefined
  const isFilled = takesWhole && (await host.ask({ kind: 'fill', id, text })).ok
  if (example !== undefined && !isFilled)
    throw bad(`element ${id} takes a value such as ${example}, and did not take ${quoted(text)}`)
  if (!isFilled) {
    await input.typeText(text, check)
    const other = await otherText(host, id, text, clear)
    // What is sent must be what was meant, and what the person has approved.
    if (other !== null && submit)
      throw bad(`nothing was sent, since element ${id} made something else of the text: ${other}`)
    if (other !== null) host.note(`Element ${id} made something else of the text: ${other}.`)
  }
  if (submit) {
    await check()
    await input.press(PRESS_ENTER)
  }
}

const LONGEST_QUOTE = 500
const quoted = (text: string) => JSON.stringify(text.slice(0, LONGEST_QUOTE))

/** What stands in a field that doesn't hold what was typed: some go on with lists, or leave out characters. */
async function otherText(
  host: StepHost,
  id: number,
  typed: string,
  isAll: boolean,
): Promise<string | null> {
  const { text, hasLines } = await host.ask({ kind: 'written', id })
  if (text === null) return null
  // In one line a field may write a number or a date in its own way.
  const plain = (from: string) =>
    hasLines
      ? from.replaceAll(/\s+/g, ' ').trim()
      : from.replaceAll(/[^\p{L}\p{N}]/gu, '').toLowerCase()
  const [wanted, found] = [plain(typed), plain(text)]
  return (isAll ? found === wanted : found.includes(wanted)) ? null : `it holds ${quoted(text)}`
}

async function press(host: StepHost, { key, element: id }: StepOf<'press'>): Promise<void> {
  const combo = parseKeyCombo(key)
  if (!combo)
    throw bad(
      `unknown key ${JSON.stringify(key)}; name keys as KeyboardEvent.key does, such as "Enter", "ArrowDown" or "Control+a"`,
    )
  if (pastes(combo))
    throw bad("the agent can't paste the person's clipboard; type the text instead")
  const editing = editsText(combo)
  await host.withInput(async (input) => {
    if (id !== undefined) {
      const focused = await host.ask({ kind: 'focus', id, editing })
      if (!focused.ok) throw focusRefusal(id, focused.reason)
    }
    if (editing && (await host.ask({ kind: 'focusedSecret' })).secret)
      throw secretField('the focused field')
    await input.press(combo)
  })
}
