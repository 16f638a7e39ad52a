import type { Terminal } from '@xterm/xterm'
import { endAll } from '../../../lib/end-all'
import { onEvent } from '../../../lib/page/on-event'
import { readStored, writeStored } from '../../../lib/storage'
import { createStore, useStore } from '../../../lib/store'

const KEY = 'brisel.terminal.readAloud'

const isRead = createStore(readStored(KEY) === 'true')

/** Whether terminals say what programs write. Much output takes nearly twice as long with it. */
export const useReadsAloud = (): boolean => useStore(isRead)

export function setReadsAloud(isOn: boolean): void {
  isRead.set(isOn)
  writeStored(KEY, String(isOn))
}

/** What the page or the browser would do with these keys has nothing to do with the terminal. */
const NO_TEXT = /^(Tab|Escape|F\d+)$/

/** Says what the programs of a terminal write, for as long as somebody wants that. */
export function readAloud(home: HTMLElement, terminal: Pick<Terminal, 'options'>): () => void {
  const follow = () => {
    terminal.options.screenReaderMode = isRead.get()
  }
  follow()
  return endAll([
    isRead.subscribe(follow),
    // The widget leaves all keys to the page then, so that letters are heard as they are typed.
    onEvent(home, 'keydown', (event) => {
      const isCommand = event.ctrlKey || event.altKey || event.metaKey
      if (!isRead.get() || event.target === home || isCommand) return
      event.stopPropagation()
      if (NO_TEXT.test(event.key)) event.preventDefault()
    }),
  ])
}
