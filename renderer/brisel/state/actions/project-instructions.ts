/**
 * A project and its instructions are two requests, and the page may end between them. So what was typed is kept
 * until the server has it, and the next page takes over what is left.
 */
import { diagnostic } from '../../../../shared/diagnostics'
import { asList, isRecord } from '../../../../shared/json'
import { pageRecords } from '../../../lib/drafts/page-records'
import { forgetKeptForm } from '../../../lib/drafts/use-kept-form'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { whenRefused } from '../../api/core'
import {
  VEKKO_PROJECT_INSTRUCTIONS_PATH,
  readProjectFile,
  writeProjectFile,
} from '../../api/projects'
import { projectDisplayName } from '../../lib/project-names'
import { closeToast, notify } from '../store/toasts'
import { projects, projectsStatus } from '../store/projects'

interface Instructions {
  /** Its name. */
  readonly project: string
  readonly text: string
}

/** What is typed for a new project is there again, unless that was made. */
export const NEW_PROJECT_FORM = 'new project'

const records = pageRecords(
  'vekko.composerDrafts.instructions.',
  Math.random().toString(36).slice(2),
)
let held: readonly Instructions[] = []

function hold(next: readonly Instructions[]): void {
  held = next
  if (held.length > 0) records.own.write({ held })
  else records.own.remove()
}

const without = (name: string) => held.filter(({ project }) => project !== name)

/** Before the project is made. */
export const holdInstructions = (given: Instructions): void =>
  hold([...without(given.project), given])

/** There is no such project. */
export const dropInstructions = (project: string): void => hold(without(project))

/** Below what a folder of the person's own has of them already. Who is refused hears of it. */
export async function writeInstructions({ project, text }: Instructions): Promise<void> {
  const path = VEKKO_PROJECT_INSTRUCTIONS_PATH
  try {
    const file = await whenRefused([404], { content: '' }, readProjectFile(project, path))
    const known = file.content.trimEnd()
    if (!known.includes(text.trim())) {
      await writeProjectFile(project, path, known ? `${known}\n\n${text}` : text)
    }
    dropInstructions(project)
  } catch (error) {
    const event = 'new_project_writing_vekko_md_failed'
    diagnostic('renderer.brisel.components.project.NewProjectModal', 'WARNING', event, error)
    tellRefusal({ project, text }, messageOf(error))
  }
}

function tellRefusal(given: Instructions, reason: string): void {
  const t = sharedTranslator('projects')
  const id = `instructions ${given.project}`
  const name = projectDisplayName({ name: given.project })
  notify({
    id,
    type: 'danger',
    title: t('newProjectModal.instructionsNotSaved', { name }),
    description: reason,
    timeout: 0,
    actionProps: {
      children: t('messages.turnError.tryAgain'),
      onClick: () => {
        closeToast(id)
        void writeInstructions(given)
      },
    },
  })
}

const isInstructions = (value: unknown): value is Instructions =>
  isRecord(value) && typeof value['project'] === 'string' && typeof value['text'] === 'string'

/** Begins when the App mounts, and waits for the first list of projects. Gives back how to end it. */
export function watchInstructions(): () => void {
  let isDone = false
  const look = () => {
    if (isDone || projectsStatus.get() !== 'ready') return
    isDone = true
    void records.takeOver(async (left) => {
      const stored = left.read('held')
      const known = projects.get().map(({ name }) => name)
      const found = asList(stored)
        .filter(isInstructions)
        .filter(({ project }) => known.includes(project))
      for (const one of found) holdInstructions(one)
      if (found.length > 0) forgetKeptForm(NEW_PROJECT_FORM)
      for (const one of found) await writeInstructions(one)
    })
    records.holdLock()
  }
  const end = projectsStatus.subscribe(look)
  look()
  return end
}
