import { unexpectedAnswer, route, sending, withQuery } from '../../core'
import { isTerminalSnapshot, type TerminalSnapshot } from '../records/events'
import { itemsOf } from '../records/fields'
import { readTerminal, type CodeTerminal } from '../records/review'
import { codingRequest } from '../request'

const terminalPath = (id: string, terminalId: string): string =>
  route`/sessions/${id}/terminals/${terminalId}`

async function snapshot(...request: Parameters<typeof codingRequest>): Promise<TerminalSnapshot> {
  const answer = await codingRequest(...request)
  if (isTerminalSnapshot(answer)) return answer
  throw unexpectedAnswer(request[0])
}

const AS_IT_IS = { ensureService: false }

/** Shells in a task's working copy, run by the server. */
export const terminalOperations = {
  terminals: async (id: string): Promise<readonly CodeTerminal[]> =>
    itemsOf(readTerminal)(await codingRequest(route`/sessions/${id}/terminals`)),
  createTerminal: async (id: string, label: string | null = null): Promise<CodeTerminal> =>
    readTerminal(await codingRequest(route`/sessions/${id}/terminals`, sending('POST', { label }))),
  renameTerminal: async (id: string, terminalId: string, label: string): Promise<CodeTerminal> =>
    readTerminal(await codingRequest(terminalPath(id, terminalId), sending('PATCH', { label }))),
  deleteTerminal: (id: string, terminalId: string): Promise<unknown> =>
    codingRequest(terminalPath(id, terminalId), { method: 'DELETE' }),
  /** @param after the number of the last piece of output that the caller has */
  terminal: (id: string, terminalId: string, after = 0): Promise<TerminalSnapshot> =>
    snapshot(withQuery(terminalPath(id, terminalId), { after })),
  startTerminal: (
    id: string,
    terminalId: string,
    cols: number,
    rows: number,
    shell = 'auto',
  ): Promise<TerminalSnapshot> =>
    snapshot(`${terminalPath(id, terminalId)}/start`, sending('POST', { cols, rows, shell })),
  terminalInput: (id: string, terminalId: string, dataBase64: string): Promise<TerminalSnapshot> =>
    snapshot(
      `${terminalPath(id, terminalId)}/input`,
      sending('POST', { data_base64: dataBase64 }),
      AS_IT_IS,
    ),
  resizeTerminal: (
    id: string,
    terminalId: string,
    cols: number,
    rows: number,
  ): Promise<TerminalSnapshot> =>
    snapshot(`${terminalPath(id, terminalId)}/resize`, sending('POST', { cols, rows }), AS_IT_IS),
  stopTerminal: (id: string, terminalId: string): Promise<TerminalSnapshot> =>
    snapshot(`${terminalPath(id, terminalId)}/stop`, { method: 'POST' }),
}
