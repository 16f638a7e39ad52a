import { endAll } from '../../../lib/end-all'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { codingApi } from '../../api/coding/client'
import type { TerminalSnapshot } from '../../api/coding/records/events'
import { subscribeTerminalStream } from '../../api/coding/streams'
import { openEmulator, type Emulator } from '../../components/terminal/emulator'
import { readTerminalShellPreference } from '../../lib/settings/code-mode-preference'
import { bytesFrom, toBase64 } from './base64'

/** What a terminal on the server tells the panel that shows it. */
export interface TerminalListener {
  readonly onState: (state: TerminalSnapshot) => void
  readonly onError: (message: string) => void
  /** The person has ended it themselves. */
  readonly isDisconnectExpected: (terminalId: string) => boolean
}

const RESIZE_MS = 80

/** Shows a terminal of the server in an element, until the returned function is called. */
export function connectTerminal(
  home: HTMLElement,
  [sessionId, terminalId]: readonly [sessionId: string, terminalId: string],
  listener: TerminalListener,
): () => void {
  const t = sharedTranslator('code')
  const ends: (() => void)[] = []
  let isShown = true
  const tell = (failure: unknown, otherwise: string) => {
    if (isShown) listener.onError(messageOf(failure) || otherwise)
  }

  async function connect(): Promise<void> {
    const emulator = await openEmulator(home, t('terminal.output'))
    if (!emulator) return
    if (!isShown) return emulator.end()
    ends.push(emulator.end)
    const { terminal, write } = emulator
    copyByKey(emulator)
    terminal.onData(
      inOneRequest(
        (text) => codingApi.terminalInput(sessionId, terminalId, toBase64(text)),
        (failure) => tell(failure, t('terminal.errors.write')),
      ),
    )
    let snapshot = await codingApi.terminal(sessionId, terminalId)
    const isNew = snapshot.status === 'stopped'
    if (isNew && isShown) {
      const { cols, rows } = terminal
      const shell = readTerminalShellPreference()
      snapshot = await codingApi.startTerminal(sessionId, terminalId, cols, rows, shell)
    }
    if (!isShown) return
    for (const { data_base64: data } of snapshot.items) void write(bytesFrom(data))
    listener.onState(snapshot)
    follow(emulator, snapshot)
    sendSizes(emulator)
  }

  function follow({ write }: Emulator, { next_seq: next, status: first }: TerminalSnapshot) {
    let status = first
    let last = next
    const end = subscribeTerminalStream(sessionId, terminalId, {
      after: () => last,
      onFrame(frame) {
        if (frame.seq <= last) return undefined
        last = frame.seq
        return write(bytesFrom(frame.data_base64))
      },
      onState(state) {
        status = state.status
        if (isShown) listener.onState(state)
      },
      onLost(goesOn) {
        const isExpected = listener.isDisconnectExpected(terminalId) || status !== 'running'
        if (!goesOn && !isExpected) tell(null, t('terminal.errors.interrupted'))
      },
    })
    ends.push(end)
  }

  function sendSizes(emulator: Emulator) {
    let sent = ''
    let timer: ReturnType<typeof setTimeout> | undefined
    emulator.onSize((cols, rows) => {
      if (sent === `${cols} ${rows}`) return
      sent = `${cols} ${rows}`
      clearTimeout(timer)
      timer = setTimeout(() => {
        codingApi.resizeTerminal(sessionId, terminalId, cols, rows).catch(() => undefined)
      }, RESIZE_MS)
    })
    ends.push(() => clearTimeout(timer))
  }

  connect().catch((failure: unknown) => tell(failure, t('terminal.errors.unavailable')))
  return () => {
    isShown = false
    endAll(ends)()
  }
}

/** Ctrl+C copies what is selected. Without a selection it stops the program. */
function copyByKey({ terminal }: Emulator): void {
  terminal.attachCustomKeyEventHandler((event) => {
    const isCopy = event.key.toLowerCase() === 'c' && (event.ctrlKey || event.metaKey)
    if (!isCopy || !terminal.hasSelection()) return true
    event.preventDefault()
    if (event.type === 'keydown') void navigator.clipboard.writeText(terminal.getSelection())
    return false
  })
}

/** What is typed while a request is on its way goes out with the next one. */
function inOneRequest(
  send: (text: string) => Promise<unknown>,
  fail: (failure: unknown) => void,
): (text: string) => void {
  let waiting = ''
  let isSending = false
  const next = async (): Promise<void> => {
    isSending = true
    while (waiting !== '') {
      const text = waiting
      waiting = ''
      await send(text).catch(fail)
    }
    isSending = false
  }
  return (text) => {
    waiting += text
    if (!isSending) void next()
  }
}
