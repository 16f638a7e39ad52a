/** Whether this computer offers the workspace for code. The choice stays on this device. */
import { useSyncExternalStore } from 'react'
import { endAll } from '../../../lib/end-all'
import { onEvent } from '../../../lib/page/on-event'
import { readStored, writeStored } from '../../../lib/storage'
import { host } from '../../../platform/host'

const KEY = 'verdile.code.enabled.v1'
const CHANGED = 'verdile:code-mode-preference-changed'

export interface CodeModePreference {
  readonly available: boolean
  readonly enabled: boolean
  readonly state: 'unavailable' | 'enabled' | 'disabled'
}

const STATES = {
  unavailable: { available: false, enabled: false, state: 'unavailable' },
  enabled: { available: true, enabled: true, state: 'enabled' },
  disabled: { available: true, enabled: false, state: 'disabled' },
} as const satisfies Readonly<Record<CodeModePreference['state'], CodeModePreference>>

/** Where nothing can be stored, nothing can be switched off again: there it stays off. */
function isSwitchedOn(): boolean {
  try {
    return localStorage.getItem(KEY) !== 'false'
  } catch {
    return false
  }
}

export const readCodeModePreference = (): CodeModePreference =>
  STATES[host.codeModeAvailable ? (isSwitchedOn() ? 'enabled' : 'disabled') : 'unavailable']

export function setCodeModeEnabled(isEnabled: boolean): void {
  writeStored(KEY, String(isEnabled))
  window.dispatchEvent(new Event(CHANGED))
}

/** Calls back when it may have changed, here or in another window. */
export function onCodeModeChange(changed: () => void): () => void {
  const onStorage = ({ key }: StorageEvent) => {
    if (key === KEY || key === null) changed()
  }
  return endAll([onEvent(window, CHANGED, changed), onEvent(window, 'storage', onStorage)])
}

export const useCodeModePreference = (): CodeModePreference =>
  useSyncExternalStore(onCodeModeChange, readCodeModePreference)

// --- The terminal's shell --------------------------------------------------------------------

const SHELL_KEY = 'verdile.code.terminalShell'
const SHELLS = ['auto', 'bash', 'zsh', 'fish', 'system', 'pwsh', 'powershell', 'cmd'] as const

export type TerminalShell = (typeof SHELLS)[number]

const shellOf = (id: string | null): TerminalShell | undefined =>
  SHELLS.find((shell) => shell === id)

/** What new terminals start with. */
export const readTerminalShellPreference = (): TerminalShell =>
  shellOf(readStored(SHELL_KEY)) ?? 'auto'

/** A shell that only the server knows is not kept. */
export function writeTerminalShellPreference(id: string): void {
  const shell = shellOf(id)
  if (shell) writeStored(SHELL_KEY, shell)
}
