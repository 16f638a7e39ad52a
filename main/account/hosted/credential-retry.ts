import { syncQuorlCredentialSelection } from '../quorl-credential'
import { settleQuorlResumeCredentialGate } from './quorl-resume-gate'
import { createSchedule } from './refresh-schedule'

/** Rises with each cancel: a try under way then changes nothing more. */
let generation = 0
const schedule = createSchedule(() => void retry(generation))

/** Hands a fresh credential over again that a running server did not take, ever less often. */
export const scheduleCredentialHandoffRetry = schedule.planRetry

export function cancelCredentialHandoffRetry(): void {
  generation += 1
  schedule.clear()
}

async function retry(started: number): Promise<void> {
  const { landed, usable } = await syncQuorlCredentialSelection()
  if (started !== generation) return
  if (usable && !landed) return scheduleCredentialHandoffRetry()
  cancelCredentialHandoffRetry()
  settleQuorlResumeCredentialGate(usable)
}
