import { useEffect, useState } from 'react'
import { onAnswer } from '../../../lib/on-answer'
import { onOrganizationChange } from '../../../lib/organization/organizationChanges'
import { endAll } from '../../../lib/end-all'
import { host } from '../../../platform/host'
import { readUserClaims, type CurrentUser } from '../../lib/account/user'

/**
 * The signed-in person, or null.
 * @param refreshKey a change of it asks again
 */
export function useCurrentUser(refreshKey?: unknown, { active = true } = {}): CurrentUser | null {
  const [user, setUser] = useState<CurrentUser | null>(null)
  const changes = useAccountChanges(active)
  useEffect(() => {
    if (!active) return
    return onAnswer(
      host.getAccessToken(),
      (token) => setUser(readUserClaims(token)),
      () => undefined,
    )
  }, [active, refreshKey, changes])
  return active ? user : null
}

/** Counts sign-ins, sign-outs and changes of organisation. */
function useAccountChanges(active: boolean): number {
  const [count, setCount] = useState(0)
  useEffect(() => {
    if (!active) return
    const grow = () => setCount((before) => before + 1)
    return endAll([host.onVerdileAuthChanged(grow), onOrganizationChange(grow)])
  }, [active])
  return count
}
