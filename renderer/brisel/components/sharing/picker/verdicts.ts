/** What becomes of addresses that somebody typed or pasted, checked against the directory. */
import type { HubFailure, Person } from '../../../lib/sharing/directory'
import { isValidEmail } from '../../../lib/sharing/emails'
import { isStale, type PeopleDirectory } from '../../../state/people/directory'

export interface PickerRules {
  /** Where there is no organisation: every address is as good as another. */
  readonly emailsOnly: boolean
  /** People outside the organisation may be let in. */
  readonly allowExternal: boolean
  /** The signed-in person's, in small letters. */
  readonly ownEmail: string
}

export const isOwnAddress = (email: string, { emailsOnly, ownEmail }: PickerRules): boolean =>
  !emailsOnly && ownEmail !== '' && email === ownEmail

export const isAddress = (text: string, { malformed }: PeopleDirectory): boolean =>
  isValidEmail(text) && !malformed.has(text)

/** @param email in small letters */
export const personOf = (email: string, { people, addresses }: PeopleDirectory): Person | null =>
  people.find((person) => person.email === email) ?? addresses.get(email) ?? null

/** Whether the directory has said for sure whose an address is, or that it is nobody's here. */
export function isAnswered(email: string, directory: PeopleDirectory): boolean {
  if (directory.status !== 'ready' || isStale(directory)) return false
  const { truncated, addresses, malformed } = directory
  return (
    !truncated ||
    personOf(email, directory) !== null ||
    addresses.has(email) ||
    malformed.has(email)
  )
}

/** What was already asked of the directory for these addresses. */
export interface Held {
  readonly tokens: readonly string[]
  readonly isRefreshed: boolean
  readonly isLookedUp: boolean
}

export type Refusal = 'notEmail' | 'self' | 'notInOrg' | HubFailure

export interface Verdict {
  readonly people: readonly Person[]
  readonly emails: readonly string[]
  readonly refused: readonly (readonly [token: string, why: Refusal])[]
  /** Nobody could say whose they are. They stay in the field. */
  readonly unchecked: readonly string[]
}

/** What has to be asked of the directory first. */
type Question =
  | { readonly kind: 'refresh' }
  | { readonly kind: 'lookUp'; readonly emails: readonly string[] }

export type Resolution =
  /** The directory cannot be read: the addresses go back into the field. */
  | { readonly kind: 'back' }
  | { readonly kind: 'wait'; readonly held: Held; readonly ask?: Question }
  | { readonly kind: 'decided'; readonly verdict: Verdict }

export function resolveTokens(
  held: Held,
  directory: PeopleDirectory,
  rules: PickerRules,
): Resolution {
  const { tokens, isRefreshed, isLookedUp } = held
  if (rules.emailsOnly) return { kind: 'decided', verdict: judge(tokens, [], directory, rules) }
  const { status, refreshing, lookingUp, truncated } = directory
  if (status === 'error') return { kind: 'back' }
  if (status !== 'ready' || refreshing || lookingUp) return { kind: 'wait', held }

  const unmatched = tokens
    .map((token) => token.toLowerCase())
    .filter(
      (email) =>
        isAddress(email, directory) && !isOwnAddress(email, rules) && !personOf(email, directory),
    )
  const isOld = isStale(directory)
  if (isOld && !isRefreshed && unmatched.length > 0) {
    return { kind: 'wait', held: { ...held, isRefreshed: true }, ask: { kind: 'refresh' } }
  }
  const open = unmatched.filter((email) => !isAnswered(email, directory))
  if (!isOld && truncated && !isLookedUp && open.length > 0) {
    return {
      kind: 'wait',
      held: { ...held, isLookedUp: true },
      ask: { kind: 'lookUp', emails: open },
    }
  }
  return { kind: 'decided', verdict: judge(tokens, open, directory, rules) }
}

function judge(
  tokens: readonly string[],
  unchecked: readonly string[],
  directory: PeopleDirectory,
  rules: PickerRules,
): Verdict {
  const people: Person[] = []
  const emails: string[] = []
  const refused: (readonly [string, Refusal])[] = []
  for (const token of tokens) {
    const email = token.toLowerCase()
    if (unchecked.includes(email)) continue
    const person = rules.emailsOnly ? null : personOf(email, directory)
    if (!isAddress(email, directory)) refused.push([token, 'notEmail'])
    else if (isOwnAddress(email, rules)) refused.push([email, 'self'])
    else if (person) people.push(person)
    else if (rules.emailsOnly || rules.allowExternal) emails.push(email)
    else refused.push([email, 'notInOrg'])
  }
  const { lookupFailure, failure } = directory
  const why = (isStale(directory) ? failure : lookupFailure) ?? 'verdile_unreachable'
  return {
    people,
    emails,
    refused: [...refused, ...unchecked.map((email) => [email, why] as const)],
    unchecked,
  }
}
