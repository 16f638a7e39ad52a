import { createHash, randomBytes, randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { asList, isRecord } from '../../shared/json'
import { readJsonFile, writeJson } from '../../node/files'
import { oneAtATime } from '../../shared/queues'

export interface Organization {
  readonly id: string
  /** The short name in addresses. */
  readonly name: string
  readonly displayName: string
}

export interface Account {
  readonly id: string
  readonly name: string
  readonly email: string
  readonly organizations: readonly string[]
  readonly activeOrganization: string
}

interface Session {
  readonly refreshToken: string
  readonly account: string
  /** The browser that a page was signed in from. Its sessions end together. */
  readonly browser?: string
}

interface State {
  readonly accounts: readonly Account[]
  readonly organizations: readonly Organization[]
  readonly sessions: readonly Session[]
}

export interface Accounts {
  readonly list: () => readonly Account[]
  readonly get: (id: string) => Account | undefined
  readonly organizationsOf: (account: Account) => readonly Organization[]
  /** As whom somebody works, unless it is for themselves. */
  readonly companyOf: (account: Account) => Organization | undefined
  readonly register: (name: string, email: string) => Promise<Account>
  readonly switchTo: (account: Account, organization: string) => Promise<boolean>
  /** Opens a session and answers its refresh token. */
  readonly openSession: (account: string, browser?: string) => Promise<string>
  /** Takes a refresh token in exchange for a new one. It is good for one use. */
  readonly renewSession: (
    refreshToken: string,
  ) => Promise<{ readonly account: Account; readonly refreshToken: string } | null>
  readonly closeSession: (refreshToken: string) => Promise<void>
  readonly closeBrowser: (browser: string) => Promise<void>
}

/** Digits in the groups of a UUID. */
export const asUuid = (digits: string): string =>
  digits.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12}).*$/, '$1-$2-$3-$4-$5')

/** Pages take only ids of this form for organisations. The same name always has the same one. */
export const organizationId = (name: string): string =>
  asUuid(createHash('sha256').update(name).digest('hex'))

const BAKERY: Organization = {
  id: organizationId('nordlicht'),
  name: 'nordlicht',
  displayName: 'Nordlicht Bakery',
}
const MARKET: Organization = {
  id: organizationId('harbour-market'),
  name: 'harbour-market',
  displayName: 'Harbour Market',
}
const ownOrganization = (id: string): Organization => ({
  id: organizationId(`personal_${id}`),
  name: `personal_${id}`,
  displayName: 'Personal',
})

const account = (id: string, name: string, ...others: readonly Organization[]): Account => ({
  id,
  name,
  email: `${id}@example.com`,
  organizations: [...others.map((organization) => organization.id), ownOrganization(id).id],
  activeOrganization: others[0]?.id ?? ownOrganization(id).id,
})

/** Somebody with a choice of organisations, a colleague of theirs, and somebody without one. */
const FIRST: State = {
  accounts: [
    account('mira', 'Mira Lund', BAKERY, MARKET),
    account('aino', 'Aino Salmi', BAKERY),
    account('jonas', 'Jonas Falk'),
  ],
  organizations: [BAKERY, MARKET, ...['mira', 'aino', 'jonas'].map(ownOrganization)],
  sessions: [],
}

/** Who has left a company works for themselves. */
const withoutCompanies = (account: Account): Account => {
  const own = ownOrganization(account.id).id
  return { ...account, organizations: [own], activeOrganization: own }
}

/**
 * Kept in a folder, so that whoever signed in yesterday is still signed in today.
 * @param hasLeft whose membership has ended
 */
export async function openAccounts(
  folder: string | null,
  hasLeft: (account: Account) => boolean = () => false,
): Promise<Accounts> {
  const file = folder && join(folder, 'hosted-service.json')
  const saved = file ? readJsonFile(file) : undefined
  let state = isState(saved) ? saved : FIRST
  const inTurn = oneAtATime()
  const change = async (next: Partial<State>) => {
    state = { ...state, ...next }
    if (file) await inTurn(() => writeJson(file, state))
  }
  const list = () => state.accounts.map((one) => (hasLeft(one) ? withoutCompanies(one) : one))
  const get = (id: string) => list().find((candidate) => candidate.id === id)
  const openSession = async (id: string, browser?: string) => {
    // Clients in pages read it as a token, though it says nothing.
    const refreshToken = `e30.e30.${randomBytes(32).toString('base64url')}`
    await change({ sessions: [...state.sessions, { refreshToken, account: id, browser }] })
    return refreshToken
  }
  const closeSession = (refreshToken: string) =>
    change({ sessions: state.sessions.filter((open) => open.refreshToken !== refreshToken) })

  const organizationsOf = ({ organizations }: Account) =>
    organizations.flatMap((id) => state.organizations.filter((known) => known.id === id))

  return {
    list,
    get,
    organizationsOf,
    companyOf: (account) =>
      organizationsOf(account).find(
        ({ id, name }) => id === account.activeOrganization && !name.startsWith('personal_'),
      ),
    async register(name, email) {
      const created = { ...account(randomUUID(), name), email }
      await change({
        accounts: [...state.accounts, created],
        organizations: [...state.organizations, ownOrganization(created.id)],
      })
      return created
    },
    async switchTo({ id, organizations }, organization) {
      if (!organizations.includes(organization)) return false
      await change({
        accounts: state.accounts.map((known) =>
          known.id === id ? { ...known, activeOrganization: organization } : known,
        ),
      })
      return true
    },
    openSession,
    closeSession,
    closeBrowser: (browser) =>
      change({ sessions: state.sessions.filter((open) => open.browser !== browser) }),
    async renewSession(refreshToken) {
      const session = state.sessions.find((open) => open.refreshToken === refreshToken)
      const owner = session && get(session.account)
      if (!owner) return null
      await closeSession(refreshToken)
      return { account: owner, refreshToken: await openSession(owner.id, session.browser) }
    },
  }
}

const isState = (value: unknown): value is State =>
  isRecord(value) && asList(value.accounts).length > 0 && Array.isArray(value.sessions)
