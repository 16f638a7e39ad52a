import { ask, listen, send, tell, unsupported } from './bridge'

/** The terminal of a code task. */
export const terminal = {
  detectClaudeCode: ask('detectClaudeCode', () => ({ installed: false, path: null })),
  keepCodingMessage: tell('keepCodingMessage'),
  startCodingTerminal: ask('startCodingTerminal', unsupported),
  sendCodingTerminalInput: send('sendCodingTerminalInput'),
  resizeCodingTerminal: send('resizeCodingTerminal'),
  isCodingTerminalRunning: ask('isCodingTerminalRunning', () => false),
  countCodingTerminalsAtWork: ask('countCodingTerminalsAtWork', () => 0),
  killCodingTerminal: tell('killCodingTerminal'),
  removeCodingTask: tell('removeCodingTask'),
  onCodingTerminalData: listen('onCodingTerminalData'),
  onCodingTerminalExit: listen('onCodingTerminalExit'),
}
