import { readStored, writeStored } from '../../../lib/storage'
import { createStore, useStore } from '../../../lib/store'

const KEY = 'brisel.terminal.readAloud'

/** Whether terminals say what programs write. Much output takes nearly twice as long with it. */
export const readsAloud = createStore(readStored(KEY) === 'true')

export const useReadsAloud = (): boolean => useStore(readsAloud)

export function setReadsAloud(isOn: boolean): void {
  readsAloud.set(isOn)
  writeStored(KEY, String(isOn))
}
