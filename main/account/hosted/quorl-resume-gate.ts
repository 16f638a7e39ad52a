import { defer, type Deferred } from '../../system/defer'

/**
 * After a sleep the local server may hold a credential that expired meanwhile. While this gate is
 * blocked, nothing may leave that would spend it.
 */

/** Under the 13 seconds after which the page gives up a message that the server never reported. */
export const QUORL_RESUME_READY_TIMEOUT_MS = 12_000

let gate: Deferred<boolean> | null = null
let isBlocked = false

export const isQuorlResumeCredentialGateActive = (): boolean => isBlocked

export function beginQuorlResumeCredentialGate(): void {
  isBlocked = true
  gate ??= defer()
}

function open(ready: boolean): void {
  const held = gate
  gate = null
  held?.settle(ready)
}

/** Not ready leaves it blocked: all that would wait is refused, until a credential arrives. */
export function settleQuorlResumeCredentialGate(ready: boolean): void {
  if (!gate && !isBlocked) return
  isBlocked = !ready
  open(ready)
}

/** For a sign-out: nothing would ever open the gate again, for other providers' tasks neither. */
export function resetQuorlResumeCredentialGate(): void {
  isBlocked = false
  open(false)
}

export async function waitForQuorlResumeCredential(
  timeoutMs = QUORL_RESUME_READY_TIMEOUT_MS,
): Promise<boolean> {
  if (!gate) return !isBlocked
  if (timeoutMs <= 0) return false
  let timer: NodeJS.Timeout | undefined
  const tooLate = new Promise<boolean>((resolve) => {
    timer = setTimeout(resolve, timeoutMs, false)
  })
  const ready = await Promise.race([gate.settled, tooLate])
  clearTimeout(timer)
  return ready
}
