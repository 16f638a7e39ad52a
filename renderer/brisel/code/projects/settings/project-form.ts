/** What the settings of a project hold while somebody changes them, and what is saved of that. */
import { deepEqualJson } from '../../../../../shared/deep-equal'
import { mergeEntries, mergeFields } from '../../../../lib/merge-changes'
import type { CodeProject, CodeProjectResource } from '../../../api/coding/records/projects'
import type { SavedConnection } from '../../../api/connections/connectors'
import { accountLabel } from '../../links/work-links'
import { withCommands, type CommandDrafts } from '../resources/commands'
import { environmentText, parseEnvironmentLines, parsePortNames } from './environment'
import type { SkillSelection } from './skill-selection'

export interface ProjectForm {
  readonly name: string
  readonly resources: readonly CodeProjectResource[]
  readonly commandDrafts: CommandDrafts
  /** Keys, as `connectionKey` makes them. */
  readonly connections: readonly string[]
  readonly skills: SkillSelection
  readonly variables: string
  readonly ports: string
  readonly engineId: string
  readonly model: string
  /** Null for the model's own. */
  readonly effort: string | null
  readonly permission: string
  /** Null for the usual one. */
  readonly workspaceMode: string | null
}

interface Usual {
  readonly engineId: string
  readonly model: string
}

/** Names a connection wherever code mode speaks of one. */
export const connectionKey = (provider: string, name: string): string => `${provider}:${name}`

export const connectionKeysOf = ({ connections }: CodeProject): readonly string[] =>
  connections.map(({ provider, name }) => connectionKey(provider, name))

/** @param project null for a new one */
export function formOf(project: CodeProject | null, usual: Usual): ProjectForm {
  const ports = project?.environment.port_names ?? []
  return {
    name: project?.name ?? '',
    resources: project?.resources ?? [],
    commandDrafts: {},
    connections: project ? connectionKeysOf(project) : [],
    skills: project?.skill_sources ?? [],
    variables: environmentText(project?.environment.variables ?? {}),
    ports: ports.join(', ') || 'PORT',
    engineId: project?.default_engine_id || usual.engineId,
    model: project?.default_model || usual.model,
    effort: project?.default_reasoning_effort ?? null,
    permission: project?.permission_mode || 'supervised',
    workspaceMode: project?.default_workspace_mode ?? null,
  }
}

/** An account that a project can use, or one that it used and that is gone. */
export type OfferedConnection = Pick<
  SavedConnection,
  'engine' | 'name' | 'status' | 'display_name' | 'user_label' | 'label'
>

const PROVIDERS: ReadonlySet<string> = new Set(['github', 'linear'])

export function offeredConnections(
  known: readonly SavedConnection[],
  project: CodeProject | null,
): readonly OfferedConnection[] {
  const offered = known.filter(({ engine }) => PROVIDERS.has(engine))
  const keys = new Set(offered.map(({ engine, name }) => connectionKey(engine, name)))
  const gone = (project?.connections ?? [])
    .filter(({ provider, name }) => !keys.has(connectionKey(provider, name)))
    .map(({ provider, name, label }) => ({
      engine: provider,
      name,
      display_name: label,
      status: 'missing',
    }))
  return [...offered, ...gone]
}

/** @throws an error fit to show, where something typed cannot be read */
export function fieldsOf(form: ProjectForm, offered: readonly OfferedConnection[]) {
  const chosen = offered.filter(({ engine, name }) =>
    form.connections.includes(connectionKey(engine, name)),
  )
  return {
    name: form.name.trim(),
    resources: form.resources.map((resource) => withCommands(resource, form.commandDrafts)),
    connections: chosen.map((account) => ({
      provider: account.engine,
      name: account.name,
      label: accountLabel(account),
    })),
    environment: {
      variables: parseEnvironmentLines(form.variables),
      port_names: parsePortNames(form.ports),
    },
    skill_sources: form.skills,
    default_engine_id: form.engineId,
    default_model: form.model,
    default_reasoning_effort: form.effort,
    permission_mode: form.permission,
    default_workspace_mode: form.workspaceMode,
  }
}

type ProjectFields = ReturnType<typeof fieldsOf>

/** Entries of one name that two hands changed keep what each of them changed. */
function mergeRecords<Entry extends object>(
  versions: readonly [from: readonly Entry[], now: readonly Entry[], written: readonly Entry[]],
  nameOf: (entry: Entry) => string,
): readonly Entry[] {
  return mergeEntries(versions, nameOf).map((entry) => {
    const [from, now, written] = versions.map((all) =>
      all.find((one) => nameOf(one) === nameOf(entry)),
    )
    return from && now && written ? mergeFields([from, now, written], []) : entry
  })
}

const nameOfVariable = ([name]: readonly [string, string]) => name

/**
 * What the person changed since the settings opened, put onto the project as it is now. All else may have been
 * changed by others, as the commands that a task finds in a repository.
 */
export function changedFields(
  before: CodeProject,
  now: CodeProject,
  fields: ProjectFields,
): Partial<ProjectFields> {
  const { environment: was } = before
  const { environment: is } = now
  const { environment: written } = fields
  const variables = [was, is, written].map((one) => Object.entries(one.variables))
  const merged = {
    ...fields,
    resources: mergeRecords([before.resources, now.resources, fields.resources], ({ id }) => id),
    connections: mergeEntries(
      [before.connections, now.connections, fields.connections],
      ({ provider, name }) => connectionKey(provider, name),
    ),
    skill_sources: mergeRecords(
      [before.skill_sources, now.skill_sources, fields.skill_sources],
      ({ source_id: id }) => id,
    ),
    environment: {
      variables: Object.fromEntries(mergeEntries(variables, nameOfVariable)),
      port_names: mergeEntries([was.port_names, is.port_names, written.port_names], String),
    },
  }
  const names = Object.keys(fields) as (keyof ProjectFields)[]
  const changed = names.filter((name) => !deepEqualJson(fields[name], before[name] ?? null))
  return Object.fromEntries(changed.map((name) => [name, merged[name]]))
}
