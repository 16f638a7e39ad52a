import { isRecord, isString, type JsonRecord } from '../../../../../shared/json'

const EVENT_TYPES = [
  'session',
  'user_message',
  'agent_message',
  'reasoning',
  'plan',
  'tool',
  'command',
  'file_change',
  'diff',
  'child_work',
  'approval',
  'usage',
  'error',
  'command_result',
] as const
export type CodingEventType = (typeof EVENT_TYPES)[number]

const PHASES = ['started', 'progress', 'completed', 'failed', 'pending'] as const

/** One thing that happened in a task. Their numbers give the order. */
export interface CodingEvent {
  readonly schema_version: 1
  readonly seq: number
  readonly timestamp: string
  readonly type: CodingEventType
  readonly title: string
  readonly text: string
  readonly phase?: (typeof PHASES)[number] | null
  /** What the events of one streamed item share. */
  readonly item_id?: string | null
  readonly turn_id?: string | null
  readonly data: JsonRecord
}

const TYPES: ReadonlySet<unknown> = new Set(EVENT_TYPES)
const KNOWN_PHASES: ReadonlySet<unknown> = new Set([undefined, null, ...PHASES])

const isMissing = (value: unknown): boolean => value === undefined || value === null
const isTextOrMissing = (value: unknown): boolean => isMissing(value) || isString(value)
const isCount = (value: unknown, least = 0): value is number =>
  Number.isInteger(value) && Number(value) >= least

/** Those of newer servers, which this page would misread, are no events to it. */
export function isCodingEvent(value: unknown): value is CodingEvent {
  if (!isRecord(value)) return false
  const { timestamp, title, text, item_id: item, turn_id: turn } = value
  return (
    value['schema_version'] === 1 &&
    isCount(value['seq']) &&
    TYPES.has(value['type']) &&
    KNOWN_PHASES.has(value['phase']) &&
    [timestamp, title, text].every(isString) &&
    [item, turn].every(isTextOrMissing) &&
    isRecord(value['data'])
  )
}

/** A piece of what a terminal wrote. */
export interface TerminalOutputFrame {
  readonly seq: number
  readonly data_base64: string
  readonly stream: 'stdout' | 'stderr'
  /** The server keeps no more of this terminal. */
  readonly cap_reached: boolean
  readonly timestamp: string
}

export function isTerminalFrame(value: unknown): value is TerminalOutputFrame {
  if (!isRecord(value)) return false
  const { seq, data_base64: data, stream, cap_reached: isCapped, timestamp } = value
  return (
    isCount(seq, 1) &&
    isString(data) &&
    (stream === 'stdout' || stream === 'stderr') &&
    typeof isCapped === 'boolean' &&
    isString(timestamp)
  )
}

/** How a terminal stands, with what it wrote since the number that was asked for. */
export interface TerminalSnapshot {
  readonly status: 'stopped' | 'running' | 'exited' | 'failed'
  /** The oldest piece that the server still has. */
  readonly first_seq: number
  readonly next_seq: number
  readonly items: readonly TerminalOutputFrame[]
  readonly process_id?: string | null
  readonly exit_code?: number | null
  readonly error?: string | null
}

const TERMINAL_STATES: ReadonlySet<unknown> = new Set(['stopped', 'running', 'exited', 'failed'])

export function isTerminalSnapshot(value: unknown): value is TerminalSnapshot {
  if (!isRecord(value)) return false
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
