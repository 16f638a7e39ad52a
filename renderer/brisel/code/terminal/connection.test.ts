import { expect, test, vi } from 'vitest'
import { codingApi } from '../../api/coding/client'
import { ApiError } from '../../api/core'
import type { Emulator, Replay } from '../../components/terminal/emulator'
import { toBase64 } from './base64'
import { connectTerminal } from './connection'

/** Each terminal that was opened, with what it shows. */
const screens: string[] = []
const QUESTION = '\x1b[c'

/** Presses keys in the terminal that was opened last. */
let type: (text: string) => void = () => undefined

/** It answers each question to the terminal at once. */
function fakeEmulator(): Emulator {
  const at = screens.push('') - 1
  let answer: (text: string) => void = () => undefined
  const terminal = {
    cols: 80,
    rows: 24,
    onData: (listener: typeof answer) => (type = answer = listener),
    attachCustomKeyEventHandler: () => undefined,
    write: (_: string, done: () => void) => done(),
  }
  return {
    terminal: terminal as unknown as Emulator['terminal'],
    async write(data) {
      const text = new TextDecoder().decode(data as Uint8Array)
      screens[at] += text
      if (text.includes(QUESTION)) answer(`\x1b[?${text.length}c`)
    },
    onSize: () => undefined,
    end: () => undefined,
  }
}

vi.mock('../../components/terminal/emulator', () => ({
  async openEmulator(_: HTMLElement, __: string, replay?: Replay) {
    const emulator = fakeEmulator()
    await replay?.play(emulator)
    return emulator
  },
}))
vi.mock('../../api/coding/streams', () => ({ subscribeTerminalStream: () => () => undefined }))

const LONG = 'x'.repeat(200_000)

test.each([
  ['little', ['a', 'b'], ['ab']],
  ['much', ['a', LONG, 'b'], [`${LONG}b`, `a${LONG}b`]],
])('%s output is shown whole, and only its last question answered', async (_, said, shown) => {
  screens.length = 0
  const items = said.map((text, seq) => ({
    seq,
    data_base64: toBase64(text + QUESTION),
    stream: 'stdout' as const,
    cap_reached: false,
    timestamp: '',
  }))
  const snapshot = { status: 'running', first_seq: 0, next_seq: said.length, items } as const
  vi.spyOn(codingApi, 'terminal').mockResolvedValue(snapshot)
  const input = vi.spyOn(codingApi, 'terminalInput').mockResolvedValue(undefined as never)
  input.mockClear()
  const listener = { onState: vi.fn(), onError: vi.fn(), isDisconnectExpected: () => false }
  const leave = connectTerminal(document.body, ['task', 'terminal'], listener)
  await vi.waitFor(() => expect(input).toHaveBeenCalled())
  const isAsExpected = screens.map((text, at) => text.replaceAll(QUESTION, '') === shown[at])
  expect(isAsExpected).toEqual(shown.map(() => true))
  expect(input.mock.calls).toEqual([['task', 'terminal', toBase64('\x1b[?4c')]])
  leave()
})

const ARROW = '\x1b[D'

test.each([
  ['runs no line before a second Enter', ['\r', '\r'], '\r'],
  ['nor after an arrow key and a paste', [ARROW, 'new', '\r', '\r'], `${ARROW}new\r`],
  ['nor by a paste of several lines', ['a\rb\r', '\r'], '\r'],
  ['runs what is typed into an emptied line', ['\x15', 'ls', '\r'], '\x15ls\r'],
  ['ends a pager', ['q'], 'q'],
])('after a lost request the shell %s', async (_, keys, arrived) => {
  const running = { status: 'running', first_seq: 0, next_seq: 0, items: [] } as const
  vi.spyOn(codingApi, 'terminal').mockResolvedValue(running)
  const listener = { onState: vi.fn(), onError: vi.fn(), isDisconnectExpected: () => false }
  const leave = connectTerminal(document.body, ['task', 'terminal'], listener)
  await vi.waitFor(() => expect(listener.onState).toHaveBeenCalled())
  let shell = ''
  const input = vi.spyOn(codingApi, 'terminalInput').mockImplementation(async (_, __, data) => {
    shell += atob(data)
    return running
  })
  input.mockRejectedValueOnce(new Error('The network is gone.'))
  // All but the first goes out with the next request, or not at all.
  for (const text of ['old/', 'build', '\r']) type(text)
  await vi.waitFor(() => expect(listener.onError).toHaveBeenCalled())
  for (const key of [...keys, '.']) type(key)
  await vi.waitFor(() => expect(shell).toBe(`${arrived}.`))
  leave()
})

test('a terminal has ended where the server has started anew', async () => {
  vi.spyOn(codingApi, 'terminal').mockRejectedValue(new ApiError('Gone.', { status: 404 }))
  const listener = { onState: vi.fn(), onError: vi.fn(), isDisconnectExpected: () => false }
  const leave = connectTerminal(document.body, ['task', 'terminal'], listener)
  const ended = expect.objectContaining({ status: 'exited' })
  await vi.waitFor(() => expect(listener.onState).toHaveBeenCalledWith(ended))
  expect(listener.onError).not.toHaveBeenCalled()
  leave()
})
