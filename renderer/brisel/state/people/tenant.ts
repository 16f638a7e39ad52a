/** What is known of an organisation counts until another one is active. */
import { onOrganizationChange } from '../../../lib/organization/organizationChanges'
import { createStore, type Store } from '../../../lib/store'

let generation = 0
const resets: (() => void)[] = []
let isFollowing = false

/** Grows with each change of the organisation: answers to earlier questions are then dropped. */
export function tenantGeneration(): number {
  if (!isFollowing) {
    isFollowing = true
    onOrganizationChange(() => {
      generation += 1
      for (const reset of resets) reset()
    })
  }
  return generation
}

/** A store that begins anew with each organisation. Ask for the generation before it is filled. */
export function createTenantStore<Value>(initial: Value): Store<Value> {
  const store = createStore(initial)
  resets.push(() => store.set(initial))
  return store
}
