/** What the local server passes on from the hosted service: people, teams, usage, branding. */
import { isRecord, type JsonRecord, textsOf } from '../../../shared/json'
import { host } from '../../platform/host'
import {
  hubFailure,
  readPeople,
  readTeams,
  worstHubFailure,
  type HubFailure,
  type Person,
  type Team,
} from '../lib/sharing/directory'
import {
  ApiError,
  SHORT_REQUEST_TIMEOUT_MS,
  apiJson,
  apiRecord,
  hostedRecord,
  refusalStatus,
  requireOrgMode,
  sending,
  whenRefused,
  withQuery,
} from './core'

// --- People and teams -------------------------------------------------------------------------

export interface Directory {
  readonly reachable: boolean
  readonly failure: HubFailure | null
  readonly people: readonly Person[]
  /** There are more people than the server lists. */
  readonly truncated: boolean
}

const noDirectory = (failure: HubFailure): Directory => ({
  reachable: false,
  failure,
  people: [],
  truncated: false,
})

/** Of entries with one key the first stays. */
function firstByKey(
  people: readonly Person[],
  keyOf: (person: Person) => string | null,
): ReadonlyMap<string, Person> {
  const found = new Map<string, Person>()
  for (const person of people) {
    const key = keyOf(person)
    if (key !== null && !found.has(key)) found.set(key, person)
  }
  return found
}

export async function fetchVerdileDirectory(): Promise<Directory> {
  try {
    const answer = await apiJson('/hub/people/')
    const told: JsonRecord = isRecord(answer) ? answer : { people: answer }
    if (!Array.isArray(told['people']) || told['reachable'] === false) {
      return noDirectory('verdile_unreachable')
    }
    const known = readPeople(told['people']).filter(({ name, email }) => name || email)
    const people = [...firstByKey(known, ({ id }) => id).values()]
    return { reachable: true, failure: null, people, truncated: told['truncated'] === true }
  } catch (error) {
    return noDirectory(hubFailure(error))
  }
}

export interface FoundPeople {
  readonly reachable: boolean
  readonly failure: HubFailure | null
  readonly people: readonly Person[]
  /** Of these nobody knows whether they exist. */
  readonly unanswered: readonly string[]
  /** These are no ids, or no addresses. */
  readonly invalid: readonly string[]
}
type Batch = Omit<FoundPeople, 'reachable'>

interface Lookup {
  readonly parameter: 'ids' | 'emails'
  readonly invalidCode: string
  readonly keyOf: (person: Person) => string | null
  readonly normalize: (value: string) => string
}
const BY_ID: Lookup = {
  parameter: 'ids',
  invalidCode: 'invalid_id',
  keyOf: ({ id }) => id,
  normalize: (value) => value.trim(),
}
const BY_EMAIL: Lookup = {
  parameter: 'emails',
  invalidCode: 'invalid_email',
  keyOf: ({ email }) => email,
  normalize: (value) => value.trim().toLowerCase(),
}
const BATCH_SIZE = 50

function rejectedOf(error: unknown, values: readonly string[], lookup: Lookup): readonly string[] {
  const isRejection =
    error instanceof ApiError && error.status === 400 && error.code === lookup.invalidCode
  const named = isRejection ? textsOf(error.body?.[lookup.parameter]).map(lookup.normalize) : []
  return values.filter((value) => named.includes(lookup.normalize(value)))
}

/** What the server rejects is left out, and the rest asked for again. */
async function findBatch(values: readonly string[], lookup: Lookup): Promise<Batch> {
  const none = { people: [], unanswered: [], invalid: [], failure: null }
  try {
    const path = withQuery('/hub/people/', { [lookup.parameter]: values.join(',') })
    const answer = await apiRecord(path)
    const people = readPeople(answer['people'])
    return answer['reachable'] === false
      ? { ...none, people, unanswered: values, failure: 'verdile_unreachable' }
      : { ...none, people }
  } catch (error) {
    const invalid = rejectedOf(error, values, lookup)
    if (invalid.length === 0) return { ...none, unanswered: values, failure: hubFailure(error) }
    const rest = values.filter((value) => !invalid.includes(value))
    const found = rest.length > 0 ? await findBatch(rest, lookup) : none
    return { ...found, invalid: [...invalid, ...found.invalid] }
  }
}

async function findPeople(given: readonly string[], lookup: Lookup): Promise<FoundPeople> {
  const values = [...new Set(given)].filter((value) => value !== '')
  const starts = Array.from({ length: Math.ceil(values.length / BATCH_SIZE) }, (_, i) => i)
  const batches = await Promise.all(
    starts.map((i) => findBatch(values.slice(i * BATCH_SIZE, (i + 1) * BATCH_SIZE), lookup)),
  )
  const found = firstByKey(
    batches.flatMap((batch) => batch.people),
    lookup.keyOf,
  )
  const unanswered = batches.flatMap((batch) => batch.unanswered)
  return {
    reachable: unanswered.length === 0,
    failure: worstHubFailure(batches.map(({ failure }) => failure)),
    people: [...found].filter(([key]) => values.includes(key)).map(([, person]) => person),
    unanswered,
    invalid: batches.flatMap((batch) => batch.invalid),
  }
}

export const fetchVerdilePeopleByIds = (ids: readonly string[]): Promise<FoundPeople> =>
  findPeople(ids, BY_ID)
export const fetchVerdilePeopleByEmails = (emails: readonly string[]): Promise<FoundPeople> =>
  findPeople(emails.map(BY_EMAIL.normalize), BY_EMAIL)

export async function fetchVerdileTeams(): Promise<{
  readonly reachable: boolean
  readonly failure: HubFailure | null
  readonly teams: readonly Team[]
}> {
  try {
    const { reachable, teams } = await apiRecord('/hub/teams/')
    return reachable === false
      ? { reachable, failure: 'verdile_unreachable', teams: [] }
      : { reachable: true, failure: null, teams: readTeams(teams) }
  } catch (error) {
    return { reachable: false, failure: hubFailure(error), teams: [] }
  }
}

// --- The account ------------------------------------------------------------------------------

const NO_WORKSPACES = {
  enabled: false,
  reachable: false,
  workspaces: [],
  activeWorkspaceId: null,
} as const

/** @planned */
export const fetchHubWorkspaces = (): Promise<JsonRecord> =>
  hostedRecord('/hub/workspaces/', {}).catch((error) => {
    if ([200, 404].includes(refusalStatus(error))) return NO_WORKSPACES
    throw error
  })

/** @planned */
export const setActiveHubWorkspace = (workspaceId: string | null): Promise<JsonRecord> =>
  hostedRecord('/hub/workspaces/active', sending('PUT', { workspaceId }))

export const fetchHubUsage = (): Promise<JsonRecord> =>
  hostedRecord('/hub/usage/', {}).catch(() => ({ reachable: false }))

export const fetchHubOrgIcons = (): Promise<JsonRecord | null> =>
  hostedRecord('/hub/org-icons', {}).catch(() => null)

const BRANDING = 'Company branding'

export async function fetchOrgBranding(): Promise<JsonRecord> {
  if (!host.isDesktop) requireOrgMode(BRANDING)
  return hostedRecord('/org-branding', {})
}

/** @param appearance as it is saved, or the fields of it that changed */
export async function updateOrgAppearance(appearance: JsonRecord): Promise<JsonRecord> {
  if (!host.isDesktop) requireOrgMode(BRANDING)
  return hostedRecord('/org-branding/appearance', sending('PUT', appearance))
}

const SHORT = { timeoutMs: SHORT_REQUEST_TIMEOUT_MS }
const DELETION = '/hub/deletion-request/'

/** Null when nobody asked for it. */
export const getDeletionRequest = (): Promise<JsonRecord | null> =>
  whenRefused([404], null, apiRecord(DELETION, SHORT))

export const requestAccountDeletion = (): Promise<JsonRecord> =>
  apiRecord(DELETION, { method: 'POST', ...SHORT })

// --- Push notices -----------------------------------------------------------------------------

export const registerPushDevice = ({
  token,
  platform,
  appVersion = null,
  environment = null,
}: {
  readonly token: string
  readonly platform: string
  readonly appVersion?: string | null
  readonly environment?: string | null
}): Promise<JsonRecord> => {
  const body = { token, platform, app_version: appVersion, environment }
  return apiRecord('/push/devices', { ...sending('POST', body), ...SHORT })
}

export const unregisterPushDevice = (
  token: string,
  { timeoutMs = 3000 } = {},
): Promise<JsonRecord> => apiRecord('/push/devices', { ...sending('DELETE', { token }), timeoutMs })
