/** Makes a project on the server, with its instructions and files. */
import { diagnostic } from '../../../../shared/diagnostics'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { refusalStatus } from '../../api/core'
import { createProject, uploadProjectFiles } from '../../api/projects'
import { projectDisplayName } from '../../lib/project-names'
import { projectUploadSummary } from '../../lib/project-uploads'
import type { ProjectRecord } from '../../lib/projects'
import {
  dropInstructions,
  holdInstructions,
  writeInstructions,
} from '../../state/actions/project-instructions'
import { reloadProjects } from '../../state/data/projects'
import { notify } from '../../state/store/toasts'

const SCOPE = 'renderer.brisel.components.project.NewProjectModal'

export interface ProjectDraft {
  readonly name: string
  readonly instructions: string
  /** A folder of the person's own, where the project shall live. */
  readonly folder: string
  readonly files: readonly File[]
}

/** The server made a project without the folder that was asked for. */
export class FolderUnsupported extends Error {}

/**
 * Once the project is there, what fails of its contents is told and does not take it back.
 * @throws where there is no project, or one without its folder
 */
export async function createProjectFrom(draft: ProjectDraft): Promise<ProjectRecord> {
  const given = draft.name.trim()
  const text = draft.instructions
  const isInstructed = text.trim() !== ''
  if (isInstructed) holdInstructions({ project: given, text })
  try {
    const project = await createProject(given, draft.folder || null)
    const name = project.name ?? given
    if (draft.folder && project.capabilities?.['directoryIsExternal'] !== true) {
      void reloadProjects()
      throw new FolderUnsupported(
        sharedTranslator('projects')('newProjectModal.folderUnsupported', { name }),
      )
    }
    if (isInstructed) {
      // The server may have named it otherwise, and another project may go by the name that was given.
      dropInstructions(given)
      holdInstructions({ project: name, text })
      await writeInstructions({ project: name, text })
    }
    if (draft.files.length > 0) await uploadInto(project, name, draft.files)
    return { ...project, name }
  } catch (error) {
    dropInstructions(given)
    throw error
  }
}

async function uploadInto(
  project: ProjectRecord,
  key: string,
  files: readonly File[],
): Promise<void> {
  const t = sharedTranslator('projects')
  const name = projectDisplayName(project) || key
  const tell = (title: string, description?: string) =>
    notify({ type: 'danger', title, description, timeout: 0 })
  try {
    const left = projectUploadSummary(await uploadProjectFiles(key, files))
    if (left) tell(t('newProjectModal.someFilesNotUploaded', { name }), left)
  } catch (error) {
    diagnostic(SCOPE, 'WARNING', 'new_project_uploads_failed', error)
    const status = refusalStatus(error) ?? 0
    if (status >= 400 && status < 500) {
      tell(t('newProjectModal.filesNotUploaded', { name }), messageOf(error))
    } else tell(t('newProjectModal.filesUploadUnconfirmed', { name }))
  }
}
