import type { JsonRecord } from '../../json'

/** One thing that happened in a task. Their numbers give the order. */
export interface CodingEvent {
  readonly schema_version: 1
  readonly seq: number
  readonly timestamp: string
  readonly type: CodingEventType
  readonly title: string
  readonly text: string
  readonly phase: 'started' | 'progress' | 'completed' | 'failed' | 'pending' | null
  /** What the events of one streamed item share. */
  readonly item_id: string | null
  readonly turn_id: string | null
  readonly data: JsonRecord
}

export type CodingEventType =
  | 'session'
  | 'user_message'
  | 'agent_message'
  | 'reasoning'
  | 'plan'
  | 'tool'
  | 'command'
  | 'file_change'
  | 'diff'
  | 'child_work'
  | 'approval'
  | 'usage'
  | 'error'
  | 'command_result'

/** A piece of what a terminal wrote. */
export interface TerminalOutputFrame {
  readonly seq: number
  readonly data_base64: string
  readonly stream: 'stdout' | 'stderr'
  /** The server keeps no more of this terminal. */
  readonly cap_reached: boolean
  readonly timestamp: string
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

/** One of the terminals of a task. */
export interface TerminalAnswer extends TerminalSnapshot {
  readonly id: string
  readonly label: string
  readonly created_at: string
}
