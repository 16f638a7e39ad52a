/** Connecting a service from its entry in the catalogue: a task of its own, with the form beside it. */
import { diagnostic } from '../../../../shared/diagnostics'
import { type JsonRecord, textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { makeTemporaryId } from '../../../lib/temporary-id'
import { type ConnectorEntry, fetchConnector } from '../../api/connections/connectors'
import type { DataVaultFormSpec } from '../../lib/data-vault/form'
import { chooseConnectorSpec } from '../../lib/data-vault/organization-forms'
import { isOrgMode } from '../../lib/feature-flags'
import type { ConnectionRef, ConnectorPrompt, DisplayMessage } from '../../lib/turn/types'
import { disconnectConnection } from '../connections/disconnect'
import { endSignInOf } from '../data-vault/in-browser'
import { confirm } from '../dialogs'
import { navigateTo } from '../navigation'
import {
  clearDataVaultForm,
  getDataVaultFormSpec,
  setDataVaultFormSpec,
} from '../store/data-vault-forms'
import { startNewTask } from '../send/start-task'
import { tellUnsent } from '../send/tell-unsent'
import { newTaskPicks } from '../store/composer'
import { selectedRunnableProject } from '../store/projects'
import { select, selection, type Selection, showTask } from '../store/selection'
import { dropTasks, putTaskFirst } from '../store/tasks'

export interface ConnectorRef {
  readonly id: string
  readonly label?: string
  readonly custom?: boolean
}
export interface ConnectOptions {
  /** The connection whose place the new one takes. */
  readonly existingName?: string
  readonly editing?: Parameters<typeof chooseConnectorSpec>[2]['editing']
}

const FOLLOW_UPS = [
  'fields',
  'credentials',
  'unclear',
  'fieldExpects',
  'steps',
  'beforeSubmit',
  'deeper',
  'clarify',
  'context',
  'setup',
] as const

const CONNECTING = 'tmp-connect-'
/** Whether a task is there to connect a service, and nothing else. */
export const isConnectTask = (id: string): boolean => id.startsWith(CONNECTING)

/** Where the person was before, by the task that took them away. */
const origins = new Map<string, Selection>()

/**
 * Begins to connect a service. Screens call `connectService`, which knows services with a form of their own.
 * @returns the task's id; null where there is none
 */
export async function connectConnector(
  connector: ConnectorRef,
  options: ConnectOptions = {},
): Promise<string | null> {
  if (!connector.id) return null
  const origin = selection.get()
  const entry = await fetchConnector(connector.id).catch((error: unknown) => {
    const event = 'connectors_failed_to_load_full_spec_falling_back_to_chat'
    diagnostic('renderer.brisel.App', 'WARNING', event, error)
    return null
  })
  const t = sharedTranslator('app')
  const name = entry?.label || connector.label || connector.id
  const isOutOfReach = !entry?.form && isOrgMode() && connector.custom === true
  if (!entry?.form && !isOutOfReach) {
    await startNewTask(`Connect ${name}`).catch(tellUnsent)
    return null
  }
  const spec = entry?.form ? specFor(entry, entry.form, name, options) : null
  const id = makeTemporaryId().replace(/^tmp-/, CONNECTING)
  const followUp = FOLLOW_UPS[Math.floor(Math.random() * FOLLOW_UPS.length)] ?? 'fields'
  const title = t('connect.taskTitle', { name })
  const messages: readonly DisplayMessage[] = spec
    ? [
        {
          role: 'assistant',
          kind: 'connect_intro',
          content: title,
          connectorPrompt: promptFor(name, spec, options),
        },
        { role: 'assistant', content: t(`connect.followups.${followUp}`) },
      ]
    : [
        {
          role: 'assistant',
          content: sharedTranslator('library')('connectFailures.open', { name }),
        },
      ]
  const project = selectedRunnableProject()
  putTaskFirst({
    id,
    title,
    subtitle: t('common.justNow'),
    status: 'idle',
    messages,
    messagesStatus: 'loaded',
    projectName: project?.name ?? 'general',
    projectId: project?.id ?? null,
    projectPath: project?.path ?? null,
    model: newTaskPicks.get().model,
    reasoningEffort: newTaskPicks.get().effort,
    updatedAt: Date.now(),
  })
  origins.set(id, origin)
  if (spec) setDataVaultFormSpec(id, spec)
  showTask(id)
  return id
}

/** The chat shows it as a card that opens the form again. */
const promptFor = (
  label: string,
  form: DataVaultFormSpec,
  { existingName, editing }: ConnectOptions,
): ConnectorPrompt => ({
  label,
  form,
  logo: textOf(form['logo']) || undefined,
  logoUrl: textOf(form['logo_url']) || undefined,
  color: textOf(form['logo_color']) || undefined,
  // An organisation's database is removed where it is listed.
  ...((existingName || editing) && {
    changes: { engine: textOf(form['engine']), name: editing ? '' : (existingName ?? '') },
  }),
})

function specFor(
  entry: ConnectorEntry,
  form: JsonRecord,
  label: string,
  { existingName, editing }: ConnectOptions,
): DataVaultFormSpec {
  const base = {
    ...form,
    engine: form['engine'] ?? entry.id,
    _connector_id: entry.id,
    _needs_rebuild: entry.needs_rebuild === true,
    ...(existingName && { _existing_name: existingName }),
    logo: form['logo'] ?? entry.logo,
    logo_url: form['logo_url'] ?? entry.logo_url,
    logo_color: form['logo_color'] ?? entry.logo_color,
  }
  return chooseConnectorSpec(entry, base, { label, orgMode: isOrgMode(), editing })
}

/**
 * Closes a form, and ends what waits for the person: a sign-in in their browser, a question of a test.
 * A task that was there for the form alone goes, too, and leads back to where it began.
 */
export function closeForm(taskId: string): void {
  const spec = getDataVaultFormSpec(taskId)
  endSignInOf(taskId)
  clearDataVaultForm(taskId)
  const origin = origins.get(taskId)
  if (!origin || spec?.['_is_success'] === true) return
  origins.delete(taskId)
  dropTasks(({ id }) => id === taskId)
  if (selection.get().activeTaskId === taskId) select(origin)
}

/** Leaves a connection as it is. */
export function cancelModify(taskId: string): void {
  origins.delete(taskId)
  clearDataVaultForm(taskId)
  dropTasks(({ id }) => id === taskId)
  navigateTo('customize')
}

/** Removes the connection that the person was about to change. Only shared ones are changed in place. */
export async function disconnectModify(taskId: string, connection: ConnectionRef): Promise<void> {
  const t = sharedTranslator('library')
  const isGone = await confirm({
    title: t('connectionCard.disconnectTitle', { ...connection }),
    message: t('connectionCard.disconnectShared'),
    confirmLabel: t('connectionCard.disconnect'),
    busyLabel: t('connectionCard.removing'),
    destructive: true,
    act: () => disconnectConnection(connection),
  })
  if (isGone) cancelModify(taskId)
}
