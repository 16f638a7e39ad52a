/**
 * A renewal takes seconds, and meanwhile the person may sign out or change the organisation. So each takes
 * the moment of its beginning along: what was in force then stays so for it, unless it is called off.
 */
export interface RenewalMoment {
  /** A sign-out only wants a token to revoke with: nothing is handed to anybody. */
  readonly isSigningOut: boolean
  /** The server still serves the organisation that is being left. */
  readonly isMoving: boolean
  /** Whether all that had begun by then has lost its say. */
  readonly isOver: () => boolean
}

let signOuts = 0
let moves = 0
let callOffs = 0

export function takeMoment(): RenewalMoment {
  const before = callOffs
  return { isSigningOut: signOuts > 0, isMoving: moves > 0, isOver: () => callOffs !== before }
}

/** Everything that is under way ends without a consequence. */
export function callOffRenewals(): void {
  callOffs += 1
}

export function beginSigningOut(): void {
  signOuts += 1
}

export function endSigningOut(): void {
  signOuts = Math.max(0, signOuts - 1)
}

export async function whileMoving<T>(step: () => Promise<T>): Promise<T> {
  moves += 1
  try {
    return await step()
  } finally {
    moves -= 1
  }
}
