import { IPC } from '../../shared/ipc-channels'
import { answer } from '../system/ipc'
import { detectClaudeCode } from './coding-mode'

export const killAllCodingTerminals = (): void => {}

/** The page's questions about the terminals of its tasks. This build starts none. */
export function registerCodingHandlers(): void {
  answer(IPC.CODING_DETECT_CLI, detectClaudeCode)
  answer(IPC.CODING_TERMINAL_START, () => ({
    ok: false,
    reason: 'Terminals cannot be started in this version.',
  }))
  answer(IPC.CODING_TERMINAL_IS_RUNNING, () => false)
  answer(IPC.CODING_TERMINAL_INPUT, () => {})
  answer(IPC.CODING_TERMINAL_RESIZE, () => {})
  answer(IPC.CODING_TERMINAL_KILL, () => {})
  answer(IPC.CODING_REMOVE_TASK, () => {})
}
