/*
 * Manages a task's terminals and carries their input and output. Calls that list, create or rename
 * one answer with its record, while those that touch the running shell answer with a snapshot of
 * its state and output. Snapshots are checked strictly, and a malformed one becomes an error. The
 * caller remembers how far it has read and passes that number as `after`.
 */
import { unexpectedAnswer } from '../../core'
import { isTerminalSnapshot, type TerminalSnapshot } from '../records/events'
import { itemsOf, raw, type Read } from '../../readers'
import { readTerminal } from '../records/review'
import { ask, askAtOnce } from '../request'

/**
 * Refuses a bad answer where the record readers build a new object from the fields they know. A
 * value that passes is returned as the same object. The path in the error is fixed, so it does not
 * tell which terminal was asked for.
 */
const readSnapshot: Read<TerminalSnapshot, TerminalSnapshot> = (value) => {
  if (isTerminalSnapshot(value)) return value
  throw unexpectedAnswer('/coding/sessions')
}

/** Shells in a task's working copy, run by the server. */
export const terminalOperations = {
  terminals: (id: string) => ask(itemsOf(readTerminal), 'GET /sessions/{id}/terminals', { id }),
  createTerminal: (id: string, label: string | null = null) =>
    ask(readTerminal, 'POST /sessions/{id}/terminals', { id }, { label }),
  renameTerminal: (id: string, terminal: string, label: string) =>
    ask(readTerminal, 'PATCH /sessions/{id}/terminals/{terminal}', { id, terminal }, { label }),
  deleteTerminal: (id: string, terminal: string) =>
    ask(raw, 'DELETE /sessions/{id}/terminals/{terminal}', { id, terminal }),
  /** @param after the number of the last piece of output that the caller has */
  terminal: (id: string, terminal: string, after = 0) =>
    ask(readSnapshot, 'GET /sessions/{id}/terminals/{terminal}', { id, terminal }, { after }),
  // The shell goes out in the same body as the size, with `auto` unless the caller names one.
  startTerminal: (id: string, terminal: string, cols: number, rows: number, shell = 'auto') => {
    const size = { cols, rows, shell }
    return ask(
      readSnapshot,
      'POST /sessions/{id}/terminals/{terminal}/start',
      { id, terminal },
      size,
    )
  },
  // The data must already be in Base64, as nothing is encoded here. Input and resizing go through
  // `askAtOnce`, the other terminal calls through `ask`.
  terminalInput: (id: string, terminal: string, data_base64: string) => {
    const route = 'POST /sessions/{id}/terminals/{terminal}/input'
    return askAtOnce(readSnapshot, route, { id, terminal }, { data_base64 })
  },
  resizeTerminal: (id: string, terminal: string, cols: number, rows: number) => {
    const route = 'POST /sessions/{id}/terminals/{terminal}/resize'
    return askAtOnce(readSnapshot, route, { id, terminal }, { cols, rows })
  },
  stopTerminal: (id: string, terminal: string) =>
    ask(readSnapshot, 'POST /sessions/{id}/terminals/{terminal}/stop', { id, terminal }),
}
