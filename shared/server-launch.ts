/** What the desktop hands each local server that it launches, under the names both sides read. */

/** Set in the server's environment to the protocol's number: the hand-off follows on its input. */
export const STDIN_FLAG = 'BRISEL_APP_SECRET_STDIN'
/** Set in the server's environment to the app's process number: a server whose app was killed goes too. */
export const APP_PID_VARIABLE = 'BRISEL_APP_PID'
/** A server whose health answer names another number is too old for this desktop. */
export const HANDOFF_PROTOCOL = 2
/** Marks a request as one of the app's own window or of the main process. */
export const WINDOW_PROOF_HEADER = 'X-Brisel-Window-Proof'
/** Begins the one line that a server prints when it refuses to start. */
export const SERVER_REFUSAL_PREFIX = 'brisel-server: '

/** Fresh values for each launch, 64 lower-case hexadecimal digits each, held in memory alone. */
export interface LaunchHandOff {
  readonly appSecret: string
  readonly authToken: string
  readonly windowProof: string
}

/** The one line that a server reads at its start. The writer closes the stream behind it. */
export function launchStdinLine(handoff: LaunchHandOff): string {
  const line = {
    app_secret: handoff.appSecret,
    auth_token: handoff.authToken,
    window_proof: handoff.windowProof,
  }
  return `${JSON.stringify(line)}\n`
}
