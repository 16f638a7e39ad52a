import { sharedTranslator } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { createConversation } from '../../api/conversations'
import { ApiError } from '../../api/core'
import { revealInferenceKey } from '../../api/settings'
import { MODEL_ROUTER_ID } from '../../lib/models/model-names'
import { isRunnableProject, type ProjectRecord } from '../../lib/projects'
import { roleRow } from '../../lib/settings/role-rows'
import { settings } from '../data/settings'
import { newTaskPicks } from '../store/composer'
import { runnableGeneral, selectedRunnableProject } from '../store/projects'
import { makeMessage } from '../store/queue'
import { showTask } from '../store/selection'
import { putTaskFirst } from '../store/tasks'
import { newTaskRow, titleFor, userRow } from './start-task'

const HARNESS = 'claude-code'

/** The router picks a model for each message, which the tool cannot. */
function modelNow(): string {
  const { model } = newTaskPicks.get()
  const chosen =
    model && model !== MODEL_ROUTER_ID ? model : roleRow(settings.get(), 'coding').model
  return chosen === MODEL_ROUTER_ID ? '' : chosen
}

async function requireKey(): Promise<void> {
  const t = sharedTranslator('app')
  const key = await revealInferenceKey().catch((error: unknown) => {
    const isLate = error instanceof ApiError && error.code === 'turn_key_unavailable'
    throw isLate ? new Error(t('codeMode.noTurnKey')) : error
  })
  if (!key) throw new Error(t('codeMode.noKey'))
}

/**
 * Begins a task that the coding tool works on. Its terminal starts when the task shows.
 * @throws an error whose message is fit to show
 */
export async function startCodingTask(text: string, given?: ProjectRecord): Promise<void> {
  const t = sharedTranslator('app')
  const project = given ?? selectedRunnableProject() ?? runnableGeneral()
  if (project && !isRunnableProject(project)) throw new Error(t('tasks.ownerOnly'))
  if (!project?.path) throw new Error(t('codeMode.needFolder'))
  const model = modelNow()
  if (!model) throw new Error(t('codeMode.needModel'))
  await requireKey()
  const { name, id: projectId } = project
  const fields = { project: name, projectId, topic: titleFor(text), harness: HARNESS, model }
  const { id } = await createConversation(fields).catch((error: unknown) => {
    throw error instanceof ApiError ? error : new Error(t('codeMode.createFailed'))
  })
  // Its tool may not start today. The page can say so, but not keep the message.
  await host.keepCodingMessage(id, text).catch(() => undefined)
  const messages = [userRow(makeMessage(text))]
  putTaskFirst({ ...newTaskRow(id, text, project), messages, harness: HARNESS, model })
  showTask(id)
}
