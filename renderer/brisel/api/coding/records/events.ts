/*
 * Decides at run time whether values from the server are events, pieces of terminal output or
 * terminal snapshots. The types come from the shared definitions, and the tables of event types
 * and phases are tied to them by the compiler. Session events are filtered one by one with
 * `isCodingEvent`, while a snapshot is accepted or refused as a whole. The checks answer true or
 * false and change nothing.
 */
import type {
  CodingEvent as Told,
  CodingEventType,
  TerminalOutputFrame,
  TerminalSnapshot,
} from '../../../../../shared/answers/coding/events'
import { isRecord, isString, textOf } from '../../../../../shared/json'

export type { CodingEventType, TerminalOutputFrame, TerminalSnapshot }

/** Those that the page can draw: a new one needs its place here. */
const TYPES = {
  session: true,
  user_message: true,
  agent_message: true,
  reasoning: true,
  plan: true,
  tool: true,
  command: true,
  file_change: true,
  diff: true,
  child_work: true,
  approval: true,
  usage: true,
  error: true,
  command_result: true,
} satisfies Record<CodingEventType, true>

/**
 * `satisfies` makes the compiler demand exactly the known phases. Null is taken out of the type
 * because `isCodingEvent` lets a missing phase through before it looks here.
 */
const PHASES = {
  started: true,
  progress: true,
  completed: true,
  failed: true,
  pending: true,
} satisfies Record<NonNullable<Told['phase']>, true>

/**
 * These three fields keep their types but may also be absent, which is why the checks below treat
 * undefined like null.
 */
type MayLack = 'phase' | 'item_id' | 'turn_id'
/** One thing that happened in a task. Other servers leave out what is null. */
export type CodingEvent = Omit<Told, MayLack> & Partial<Pick<Told, MayLack>>

const isMissing = (value: unknown): boolean => value === undefined || value === null
const isTextOrMissing = (value: unknown): boolean => isMissing(value) || isString(value)
/**
 * Takes whole numbers from `least` upwards and does not convert: 0 passes by default but fails
 * with `least` 1, and the text `'5'` fails in both cases.
 */
const isCount = (value: unknown, least = 0): value is number =>
  Number.isInteger(value) && Number(value) >= least

/** Those of newer servers, which this page would misread, are no events to it. */
export function isCodingEvent(value: unknown): value is CodingEvent {
  if (!isRecord(value)) return false
  // Own keys alone count in the tables, so a type such as `toString` is not found through the
  // prototype. `data` must be a record, but its contents are not checked, so code that draws an
  // event has to check what it takes from it.
  const { timestamp, title, text, phase, item_id: item, turn_id: turn } = value
  return (
    value['schema_version'] === 1 &&
    isCount(value['seq']) &&
    Object.hasOwn(TYPES, textOf(value['type'])) &&
    (isMissing(phase) || Object.hasOwn(PHASES, textOf(phase))) &&
    [timestamp, title, text].every(isString) &&
    [item, turn].every(isTextOrMissing) &&
    isRecord(value['data'])
  )
}

export function isTerminalFrame(value: unknown): value is TerminalOutputFrame {
  if (!isRecord(value)) return false
  // Pieces are numbered from 1, so 0 can stand for having none yet, as the default of `after` in
  // `terminal` does. The data need only be a string; whether it decodes is not tested.
  const { seq, data_base64: data, stream, cap_reached: isCapped, timestamp } = value
  return (
    isCount(seq, 1) &&
    isString(data) &&
    (stream === 'stdout' || stream === 'stderr') &&
    typeof isCapped === 'boolean' &&
    isString(timestamp)
  )
}

/**
 * Typed as a set of unknown so that `has` takes an unchecked value without a cast.
 */
const TERMINAL_STATES: ReadonlySet<unknown> = new Set(['stopped', 'running', 'exited', 'failed'])

export function isTerminalSnapshot(value: unknown): value is TerminalSnapshot {
  if (!isRecord(value)) return false
  // A single bad piece of output makes the whole snapshot fail, while an empty list passes. The
  // two numbers must be whole, but their order is not compared. The exit code may be missing or
  // negative.
  const { first_seq: first, next_seq: next, items, exit_code: exitCode } = value
  return (
    TERMINAL_STATES.has(value['status']) &&
    [first, next].every(Number.isInteger) &&
    Array.isArray(items) &&
    items.every(isTerminalFrame) &&
    [value['process_id'], value['error']].every(isTextOrMissing) &&
    (isMissing(exitCode) || Number.isInteger(exitCode))
  )
}
