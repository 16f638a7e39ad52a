import { IPC } from '../../shared/ipc-channels'
import type { Off } from '../../shell/types'
import { answerAll } from '../system/ipc'
import { detectClaudeCode } from './coding-mode'

/** The page's questions about the terminals of its tasks. This build starts none. */
export const codingTerminals = (): Off =>
  answerAll({
    [IPC.CODING_DETECT_CLI]: detectClaudeCode,
    [IPC.CODING_TERMINAL_START]: () => ({
      ok: false,
      reason: 'Terminals cannot be started in this version.',
    }),
    [IPC.CODING_TERMINAL_IS_RUNNING]: () => false,
    [IPC.CODING_TERMINAL_INPUT]: () => {},
    [IPC.CODING_TERMINAL_RESIZE]: () => {},
    [IPC.CODING_TERMINAL_KILL]: () => {},
    [IPC.CODING_REMOVE_TASK]: () => {},
  })
