/** People by their ids, for whoever has to name them. */
import { useEffect } from 'react'
import { useStore } from '../../../lib/store'
import { fetchVerdilePeopleByIds } from '../../api/hub'
import { worstHubFailure, type HubFailure, type Person } from '../../lib/sharing/directory'
import { createTenantStore, tenantGeneration } from './tenant'

/** What is known of an id. */
type Known =
  | { readonly kind: 'found'; readonly person: Person }
  /** The service answered, and knows nobody of that id. */
  | { readonly kind: 'missing' }
  | { readonly kind: 'asked' }
  | { readonly kind: 'failed'; readonly failure: HubFailure; readonly at: number }

const known = createTenantStore<ReadonlyMap<string, Known>>(new Map())
/**
 * No timer runs: a failure at 10,000 is due from 15,000 on, but is asked again only when a
 * component using it renders after that.
 */
const RETRY_AFTER_MS = 5000

/**
 * Makes a new map instead of changing the one that readers hold. Later entries win, so an answer
 * replaces `asked`.
 */
const note = (entries: readonly (readonly [string, Known])[]) =>
  known.set(new Map([...known.get(), ...entries]))

async function ask(ids: readonly string[]): Promise<void> {
  if (ids.length === 0) return
  const asked = tenantGeneration()
  // Noted before the request goes out, so that renders and other components meanwhile find the id
  // taken and don't ask twice.
  note(ids.map((id) => [id, { kind: 'asked' }]))
  const { people, unanswered, failure } = await fetchVerdilePeopleByIds(ids)
  if (asked !== tenantGeneration()) return
  note(
    ids.map((id) => {
      const person = people.find((one) => one.id === id)
      if (person) return [id, { kind: 'found', person }]
      // Only an id that the service did answer may become `missing`, because that is final:
      // `isDue` never lets it be asked again.
      if (!unanswered.includes(id)) return [id, { kind: 'missing' }]
      return [id, { kind: 'failed', failure: failure ?? 'verdile_unreachable', at: Date.now() }]
    }),
  )
}

/** A refusal stays one. Who was out of reach may be back. */
const isDue = (entry: Known | undefined): boolean =>
  entry === undefined ||
  (entry.kind === 'failed' &&
    entry.failure === 'verdile_unreachable' &&
    Date.now() - entry.at >= RETRY_AFTER_MS)

/** Whoever has people at hand spares others the question. */
export const rememberPeople = (people: readonly Person[]): void =>
  note(people.map((person) => [person.id, { kind: 'found', person }]))

export interface NamedPerson extends Person {
  readonly pending?: boolean
  readonly failed?: boolean
}

export interface PeopleByIds {
  /** One for each id, in its order. */
  readonly people: readonly NamedPerson[]
  readonly failure: HubFailure | null
  readonly retry: () => void
}

export function usePeopleByIds(ids: readonly string[]): PeopleByIds {
  const now = useStore(known)
  // Has no dependency list, as callers may pass a new array on each render. It ends because `ask`
  // does nothing for an empty list. Reading the store itself, not `now`, shows what another
  // component's effect has just marked as asked.
  useEffect(() => void ask(ids.filter((id) => isDue(known.get().get(id)))))
  const entries = ids.map((id) => [id, now.get(id)] as const)
  const failures = entries.map(([, entry]) => (entry?.kind === 'failed' ? entry.failure : null))
  return {
    people: entries.map(([id, entry]) => {
      if (entry?.kind === 'found') return entry.person
      const nobody = { id, name: null, email: null }
      if (entry?.kind === 'missing') return nobody
      return entry?.kind === 'failed' ? { ...nobody, failed: true } : { ...nobody, pending: true }
    }),
    failure: worstHubFailure(failures),
    // Asks for refused ids too, and without the five seconds of waiting, since here somebody
    // wished for it.
    retry: () => void ask(ids.filter((id) => known.get().get(id)?.kind === 'failed')),
  }
}
