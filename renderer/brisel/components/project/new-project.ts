import type { ProjectRecord } from '../../lib/projects'
import { createProjectAndSelect } from '../../state/actions/projects'
import { openDialog } from '../../state/dialogs'

/** Asks for a new project, and answers it once it is there and chosen. */
export async function startNewProject(
  options: { readonly isInline?: boolean } = {},
): Promise<ProjectRecord | undefined> {
  const created = await openDialog(
    'new-project',
    async () => (await import('./NewProjectModal')).NewProjectModal,
    {},
  )
  const { name } = created ?? {}
  return name ? createProjectAndSelect({ name, isCreated: true, ...options }) : undefined
}
