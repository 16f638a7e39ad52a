import type { Account } from './accounts'

/** The people of an organisation, by the teams that they work in. */
export interface Team {
  readonly id: string
  readonly displayName: string
  /** Everybody is in it. */
  readonly isDefault: boolean
  readonly members: readonly string[]
}

const TEAMS: readonly Omit<Team, 'id'>[] = [
  { displayName: 'Everyone', isDefault: true, members: [] },
  { displayName: 'Shop', isDefault: false, members: ['aino'] },
  { displayName: 'Bakehouse', isDefault: false, members: ['mira'] },
]

export const teamsIn = (organization: string): readonly Team[] =>
  TEAMS.map((team) => ({
    ...team,
    id: `${organization}:${team.displayName.toLowerCase()}`,
  }))

/** Who decides about their company. Their colleagues are refused. */
export const isAdmin = ({ id }: Account): boolean => id === 'mira'

export const isColleague = (account: Account, organization: string): boolean =>
  account.organizations.includes(organization)

/** The ids of the teams that somebody is in. */
export const teamsOf = (account: Account, organization: string): readonly string[] =>
  teamsIn(organization)
    .filter(({ isDefault, members }) => isDefault || members.includes(account.id))
    .map(({ id }) => id)
