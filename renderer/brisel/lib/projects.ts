import { host } from '../../platform/host'
import { shaped, type Shaped } from './records'
import type { JsonRecord } from '../../../shared/json'

const PROJECT = {
  id: 'text',
  name: 'text',
  path: 'text',
  /** Another member shares it with this one: it can be read only. */
  shared: 'flag',
  is_active: 'flag',
  isActive: 'flag',
  modified_at: 'text',
  capabilities: 'record',
  attribution: 'record',
} as const

/** A project as the local server lists it. Its name is its key there, and not always its label. */
export type ProjectRecord = Shaped<typeof PROJECT>

export const readProject = (record: JsonRecord): ProjectRecord => shaped(record, PROJECT)

/** Whether tasks can be started in it. */
export const isRunnableProject = (project: ProjectRecord | null | undefined): boolean =>
  Boolean(project) && !project?.shared && project?.capabilities?.['canRun'] !== false

/** The person's own. What others share may go by the same name. */
export const ownProjectNamed = (
  name: string | null | undefined,
  all: readonly ProjectRecord[],
): ProjectRecord | undefined => all.find((one) => !one.shared && one.name === name)

/** The project that always stays, and that takes what has no other. */
export const isGeneralProject = (name: string | null | undefined, isWeb = host.isWeb): boolean =>
  name === 'general' || (!isWeb && name === 'default')
