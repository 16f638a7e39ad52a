/*
 * Turns the body of a step request into one `BrowserStep`, or into a refusal that says what to
 * correct. `parseStepRequest` reads the options around the step, `parseStep` chooses a reader by
 * the action, and the readers share the checks for points and elements. A refusal from an inner
 * reader is passed up unchanged. Defaults and upper limits are applied here, so whoever carries
 * out an accepted step gets them already settled.
 */
import { isRecord, isText, type JsonRecord } from '../json'
import { MAX_WAIT_MS, navigableUrl } from './contract'
import { accepted, NOT_AN_OBJECT, refused, type Parsed } from './parsed'

/** Refusals list the actions in this order. */
const STEP_ACTIONS = [
  'click',
  'type',
  'press',
  'select',
  'scroll',
  'hover',
  'drag',
  'back',
  'forward',
  'reload',
  'wait',
  'navigate',
] as const

/**
 * These lists serve both as the check at run time and as the source of the types in `BrowserStep`.
 * The refusals spell the choices out by hand, so a new entry needs its wording changed as well.
 */
const BUTTONS = ['left', 'right', 'middle'] as const
const DIRECTIONS = ['up', 'down', 'left', 'right'] as const
const CLICKS = [1, 2, 3] as const

/**
 * Longer text is refused, not cut: typing only part of it would leave a wrong value in the field.
 */
const MAX_TYPED = 10_000
const MAX_KEY = 64
const DEFAULT_SCROLL = 600
/**
 * A larger amount is cut to this, not refused: 50,000 becomes 20,000.
 */
const MAX_SCROLL = 20_000
const DEFAULT_WAIT_MS = 1000

/** Where a click, a hover or one end of a drag acts: a point, or an element that a page read named. */
export type StepTarget = { readonly x: number; readonly y: number } | { readonly element: number }

/** One thing that the agent does in a page, with its defaults filled in. */
export type BrowserStep =
  | {
      readonly action: 'click'
      readonly target: StepTarget
      readonly button: (typeof BUTTONS)[number]
      readonly clicks: (typeof CLICKS)[number]
    }
  | {
      readonly action: 'type'
      readonly element: number
      readonly text: string
      readonly clear: boolean
      readonly submit: boolean
    }
  | { readonly action: 'press'; readonly key: string; readonly element?: number }
  | { readonly action: 'select'; readonly element: number; readonly values: readonly string[] }
  | {
      readonly action: 'scroll'
      readonly direction: (typeof DIRECTIONS)[number]
      readonly amount: number
      /**
       * Absent, not undefined, when the request names no element.
       */
      readonly element?: number
    }
  | { readonly action: 'hover'; readonly target: StepTarget }
  | { readonly action: 'drag'; readonly from: StepTarget; readonly to: StepTarget }
  | { readonly action: 'back' | 'forward' | 'reload' }
  | { readonly action: 'wait'; readonly ms: number }
  | { readonly action: 'navigate'; readonly url: string }

export interface StepRequest {
  readonly step: BrowserStep
  /** What the step's points count in: the page's own pixels, or those of its screenshot. */
  readonly coords: 'page' | 'screenshot'
  /**
   * On only for a literal true; 'true' or 1 leaves it off without a refusal.
   */
  readonly includePage: boolean
  /** That page is read as people see it. */
  readonly asSeen?: boolean
}

export function parseStepRequest(body: unknown): Parsed<StepRequest> {
  if (!isRecord(body)) return NOT_AN_OBJECT
  // Null and a missing value both mean 'page'. This is checked before the action, so a request
  // with both wrong hears about `coords`.
  const coords = body.coords ?? 'page'
  if (coords !== 'page' && coords !== 'screenshot')
    return refused('coords must be "page" or "screenshot"')
  const step = parseStep(body)
  return step.ok
    ? accepted({
        step: step.value,
        coords,
        includePage: body.include_page === true,
        ...(body.as_seen === true && { asSeen: true }),
      })
    : step
}

function parseStep(body: JsonRecord): Parsed<BrowserStep> {
  // Searching the list turns an unknown value into one of the known actions without a cast.
  // Anything else, a missing action included, comes out as undefined and gets the first case.
  const action = STEP_ACTIONS.find((known) => known === body.action)
  // There is no default case: under strict type checks, an action added to the list without a case
  // here fails to compile.
  switch (action) {
    case undefined:
      return refused(
        `unknown action ${named(body.action)}; expected one of ${STEP_ACTIONS.join(', ')}`,
      )
    case 'click':
      return parseClick(body)
    case 'type':
      return parseType(body)
    case 'press':
      return parsePress(body)
    case 'select':
      return parseSelect(body)
    case 'scroll':
      return parseScroll(body)
    case 'hover': {
      const target = parseTarget(body, 'hover')
      return target.ok ? accepted({ action, target: target.value }) : target
    }
    case 'drag':
      return parseDrag(body)
    case 'back':
    case 'forward':
    case 'reload':
      return accepted({ action })
    case 'wait': {
      // Null or nothing waits 1000 ms, while 0 is kept as given. Fractions pass too.
      const ms = body.ms ?? DEFAULT_WAIT_MS
      if (!isFiniteNumber(ms) || ms < 0) return refused('wait needs a non-negative "ms"')
      // The cut to the maximum is silent: a wish for 45,000 ms becomes a step of 30,000 ms.
      return accepted({ action, ms: Math.min(ms, MAX_WAIT_MS) })
    }
    case 'navigate': {
      const url = navigableUrl(body.url)
      return url === null
        ? refused('navigate needs an http or https "url"')
        : accepted({ action, url })
    }
  }
}

/**
 * Quotes inside the name are escaped, so the refusal shows clearly where it ends. Other values are
 * told by type alone; null reads as 'of type object'.
 */
const named = (action: unknown): string =>
  typeof action === 'string' ? JSON.stringify(action) : `of type ${typeof action}`

/**
 * `Number.isFinite` converts nothing, so '5' fails as NaN and infinity do.
 */
const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value)

/** A text like "7" is no id: only a number that a page read gave out may name an element. */
const isElement = (value: unknown): value is number => Number.isInteger(value) && Number(value) > 0

/** An element that a step may name or leave out. Null names something, and nothing that exists. */
const mayNameElement = (value: unknown): value is number | undefined =>
  value === undefined || isElement(value)

/**
 * `label` opens the refusal about a missing target, so that a drag can say which of its ends is
 * wrong.
 */
function parseTarget(from: JsonRecord, label: string): Parsed<StepTarget> {
  const { x, y, element } = from
  // Only undefined counts as left out. With one coordinate given, or null, the target is read as a
  // point and any `element` is ignored: `{ x: null, element: 5 }` is refused instead of acting on
  // element 5.
  if (x === undefined && y === undefined) {
    return isElement(element)
      ? accepted({ element })
      : refused(`${label} needs a positive integer "element" or "x" and "y"`)
  }
  if (!isFiniteNumber(x) || !isFiniteNumber(y)) return refused('x and y must both be numbers')
  // Zero is a valid coordinate. No upper bound is checked, as the size of the page isn't known
  // here.
  return x < 0 || y < 0 ? refused('x and y must not be negative') : accepted({ x, y })
}

function parseClick(body: JsonRecord): Parsed<BrowserStep> {
  const target = parseTarget(body, 'click')
  if (!target.ok) return target
  // The default stands in for null too. The search compares strictly, so 'Left' is refused, as is
  // '2' for `clicks` below.
  const button = BUTTONS.find((known) => known === (body.button ?? 'left'))
  if (button === undefined) return refused('button must be one of left, right, middle')
  const clicks = CLICKS.find((known) => known === (body.clicks ?? 1))
  if (clicks === undefined) return refused('clicks must be 1, 2 or 3')
  return accepted({ action: 'click', target: target.value, button, clicks })
}

function parseType(body: JsonRecord): Parsed<BrowserStep> {
  const { element, text } = body
  if (!isElement(element)) return refused('type needs a positive integer "element"')
  if (typeof text !== 'string') return refused('type needs a string "text"')
  if (text.length > MAX_TYPED) return refused(`type text is longer than ${MAX_TYPED} characters`)
  // The two switches lean opposite ways: `clear` is on unless it is exactly false, `submit` off
  // unless exactly true. So a `clear` of null still clears, and a `submit` of 'yes' sends nothing.
  // An empty text is allowed, which together with `clear` describes emptying a field.
  return accepted({
    action: 'type',
    element,
    text,
    clear: body.clear !== false,
    submit: body.submit === true,
  })
}

function parsePress(body: JsonRecord): Parsed<BrowserStep> {
  const { key, element } = body
  // A key name of more than 64 characters gets this same refusal.
  if (!isText(key) || key.length > MAX_KEY) return refused('press needs a non-empty "key"')
  if (!mayNameElement(element))
    return refused('press needs a positive integer "element" when it names one')
  // Spreading an empty object leaves the `element` key out altogether, as the optional field of
  // the type asks.
  return accepted({ action: 'press', key, ...(element === undefined ? {} : { element }) })
}

function parseSelect(body: JsonRecord): Parsed<BrowserStep> {
  const { element, value } = body
  if (!isElement(element)) return refused('select needs a positive integer "element"')
  // A single text becomes a list of one, so later steps deal with lists alone.
  const values: unknown = typeof value === 'string' ? [value] : value
  // The length needs its own check, because `every` holds for an empty list.
  if (!isTexts(values) || values.length === 0)
    return refused('select needs "value" as a string or an array of strings')
  return accepted({ action: 'select', element, values })
}

const isTexts = (value: unknown): value is readonly string[] =>
  Array.isArray(value) && value.every((entry) => typeof entry === 'string')

function parseScroll(body: JsonRecord): Parsed<BrowserStep> {
  const { element } = body
  const direction = DIRECTIONS.find((known) => known === (body.direction ?? 'down'))
  if (direction === undefined)
    return refused('scroll direction must be one of up, down, left, right')
  // `??` replaces null and undefined but not 0, so a scroll by 0 reaches the check below and is
  // refused. Direction comes from its own field, so negative amounts are refused too.
  const amount = body.amount ?? DEFAULT_SCROLL
  if (!isFiniteNumber(amount) || amount <= 0)
    return refused('scroll amount must be a positive number of pixels')
  if (!mayNameElement(element))
    return refused('scroll needs a positive integer "element" when it names one')
  return accepted({
    action: 'scroll',
    direction,
    amount: Math.min(amount, MAX_SCROLL),
    ...(element === undefined ? {} : { element }),
  })
}

function parseDrag(body: JsonRecord): Parsed<BrowserStep> {
  // Both ends must be objects before either is read, as `parseTarget` takes its fields straight
  // from them.
  if (!isRecord(body.from) || !isRecord(body.to))
    return refused('drag needs "from" and "to" as {"element": n} or {"x": …, "y": …}')
  // The ends are read in order and the first bad one is the answer. They may differ in kind: from
  // an element to a point is fine.
  const from = parseTarget(body.from, 'drag from')
  if (!from.ok) return from
  const to = parseTarget(body.to, 'drag to')
  return to.ok ? accepted({ action: 'drag', from: from.value, to: to.value }) : to
}
