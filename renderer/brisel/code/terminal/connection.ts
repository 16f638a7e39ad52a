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

const ESCAPE = '\x1b'
const RESIZE_MS = 80
/** Of a long paste, in letters: the page stands still while it packs them. */
const MOST_SENT = 131_072

/** Shows a terminal of the server in an element, until the returned function is called. */
export function connectTerminal(
  home: HTMLElement,
  [sessionId, terminalId]: readonly [sessionId: string, terminalId: string],
  listener: TerminalListener,
): () => void {
  const t = sharedTranslator('code')
  const ends: (() => void)[] = []
  let isShown = true
  let isCatchingUp = false
  const tell = (failure: unknown, otherwise: string) => {
    if (isShown) listener.onError(messageOf(failure, otherwise))
  }

  async function connect(): Promise<void> {
    const emulator = await openEmulator(home, t('terminal.output'))
    if (!emulator) return
    if (!isShown) return emulator.end()
    ends.push(emulator.end)
    const { terminal } = emulator
    copyByKey(emulator)
    const send = inOneRequest(
      (text) => codingApi.terminalInput(sessionId, terminalId, toBase64(text)),
      (failure) => tell(failure, t('terminal.errors.write')),
    )
    terminal.onData((text) => {
      if (!isCatchingUp || !text.startsWith(ESCAPE)) send(text)
    })
    let snapshot = await codingApi.terminal(sessionId, terminalId)
    const isNew = snapshot.status === 'stopped'
    if (isNew && isShown) {
      const { cols, rows } = terminal
      const shell = readTerminalShellPreference()
      snapshot = await codingApi.startTerminal(sessionId, terminalId, cols, rows, shell)
    }
    if (!isShown) return
    listener.onState(snapshot)
    await catchUp(emulator, snapshot)
    if (!isShown) return
    follow(emulator, snapshot)
    sendSizes(emulator)
  }

  /**
   * Programs that ran long ago ask the terminal once more what it can do, and the shell would take the
   * answers for typed text. Only who wrote last may still wait for one.
   */
  async function catchUp({ terminal, write }: Emulator, { items }: TerminalSnapshot) {
    isCatchingUp = true
    for (const { data_base64: data } of items.slice(0, -1)) await write(bytesFrom(data))
    await new Promise<void>((done) => terminal.write('', done))
    isCatchingUp = false
    for (const { data_base64: data } of items.slice(-1)) await write(bytesFrom(data))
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

/** Never half of a letter that takes two places, as emoji do. */
function beginningOf(text: string): string {
  const cutsLetter = (text.codePointAt(MOST_SENT - 1) ?? 0) > 0xffff
  return text.slice(0, cutsLetter ? MOST_SENT - 1 : MOST_SENT)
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
      const text = beginningOf(waiting)
      waiting = waiting.slice(text.length)
      await send(text).catch(fail)
    }
    isSending = false
  }
  return (text) => {
    waiting += text
    if (!isSending) void next()
  }
}
