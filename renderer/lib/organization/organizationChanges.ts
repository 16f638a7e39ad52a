import { diagnostic } from '../../../shared/diagnostics'

/** @param subject the signed-in person, or null */
type Listener = (subject: string | null) => void

/** Replaced, never changed: who is added or removed while all are told counts from the next time. */
let listeners: ReadonlySet<Listener> = new Set()

/** Tells what is kept for an organisation that another one is active now. */
export function notifyOrganizationChange(subject: string | null): void {
  for (const listener of listeners) {
    try {
      listener(subject)
    } catch (error) {
      const event = 'organization_a_change_listener_threw'
      diagnostic('renderer.brisel.lib.organizationChanges', 'ERROR', event, error)
    }
  }
}

export function onOrganizationChange(listener: Listener): () => void {
  listeners = new Set([...listeners, listener])
  return () => {
    listeners = new Set([...listeners].filter((one) => one !== listener))
  }
}
