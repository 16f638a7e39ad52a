import { asText, recordsOf } from '../../../shared/json'
import type { Integration, Provider } from '../../../shared/answers/coding/projects'
import type { Connections } from '../../connectors/connections'
import { rowOf } from '../../connectors/connections'
import type { CodeProjects } from '../projects'
import { Refusal } from '../../workbench/refusal'

/** An account through which a task reaches an outside service. */
export interface Account {
  readonly provider: Provider
  readonly name: string
  readonly label: string
  readonly isConnected: boolean
}

export interface Accounts {
  /** Those that the person gave to the project. */
  readonly of: (projectId: string | null, provider: Provider) => readonly Account[]
  /** Refuses one that is not connected, or not this project's. */
  readonly use: (projectId: string | null, provider: Provider, name: unknown) => Account
}

const LABELS = { github: 'GitHub', linear: 'Linear' } as const

export function openAccounts(connections: Connections, projects: CodeProjects): Accounts {
  const accountOf = (provider: Provider, name: string, given = ''): Account => {
    const found = connections.find(provider, name)
    const row = found && rowOf(found)
    const label = row?.display_name || row?.user_label || given || name
    return { provider, name, label, isConnected: row?.status === 'connected' }
  }
  const of: Accounts['of'] = (projectId, provider) => {
    const project = projects.find(projectId)
    if (project) {
      return recordsOf(project.connections)
        .filter((one) => one.provider === provider)
        .map((one) => accountOf(provider, asText(one.name), asText(one.label)))
    }
    const own = connections.all().filter(({ engine }) => engine === provider)
    return own.map(({ name }) => accountOf(provider, name))
  }
  return {
    of,
    use(projectId, provider, name) {
      const account = of(projectId, provider).find((one) => one.name === name)
      if (!account) throw new Refusal(409, `Choose a ${LABELS[provider]} account of this project.`)
      if (!account.isConnected) {
        throw new Refusal(409, `Connect ${account.label} again: ${LABELS[provider]} is away.`)
      }
      return account
    },
  }
}

/** As the page reads it. */
export const integrationOf = ({ provider, name, label, isConnected }: Account): Integration => ({
  provider,
  connection_name: name,
  label,
  status: isConnected ? 'connected' : 'reconnect',
})

export const isProvider = (value: unknown): value is Provider =>
  value === 'github' || value === 'linear'
