/** How the page asks the agent to mend a check. */
export const IS_FIX = /^Fix the failing GitHub check/

/** Leave to have one failing check mended by the agent. */
export interface FixAttempt {
  /** Names the pull request, its last change and the check. */
  readonly fingerprint: string
  readonly url: string
  readonly check: string
  readonly claimed_at: string
  /** The agent has got to work on it. */
  readonly begun: boolean
}
