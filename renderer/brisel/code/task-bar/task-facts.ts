/** Where a coding task works, in words. */
import { formatList, sharedTranslator } from '../../../lib/i18n'
import type { CodingSession } from '../../api/coding/records/session'

/** Older tasks have one folder, and no list. */
const folderCount = ({ workspaces }: CodingSession): number => Math.max(1, workspaces.length)

/** Whose files the agent changes: the person's own, or a copy. */
export function isolationLabel(session: CodingSession): string {
  const t = sharedTranslator('code')
  // At least 1, even if the list of workspaces is empty.
  const count = folderCount(session)
  // Comes before the check of the kind, so a 'direct_folder' that is worked on in place is called
  // the person's own folder.
  if (session.workspace_mode === 'in_place') return t('taskBar.localFolder', { count })
  if (session.workspace_kind === 'direct_folder') return t('taskBar.originalFolder')
  return count > 1 ? t('taskBar.isolatedFolders', { count }) : t('taskBar.isolatedCopy')
}

function filesLabel(session: CodingSession): string {
  const t = sharedTranslator('code')
  const count = folderCount(session)
  // The whole project is named as such, without listing its folders.
  if (session.scope_all_project_resources) {
    return count === 1 ? t('taskBar.allProjectFiles') : t('taskBar.allProjectFolders', { count })
  }
  // Workspaces without a folder name are skipped, so the list can be shorter than the count of
  // folders.
  const names = session.workspaces.map(({ folder_name: name }) => name).filter(Boolean)
  if (names.length > 0) return formatList(names)
  // Without names the selected resources are counted: three ids give 3, while none falls back to
  // the number of folders.
  return t('taskBar.selectedFolders', { count: session.resource_ids.length || count })
}

interface TaskFact {
  readonly label: string
  readonly value: string
}

/** @param branch that is checked out in the working copy */
export function taskFacts(
  session: CodingSession,
  branch: string | undefined,
  agentName: string,
  modelName: string,
): readonly TaskFact[] {
  const t = sharedTranslator('code')
  const { workspace_kind: kind, workspace_mode: mode } = session
  // A 'direct_folder' in another mode than 'in_place' has its branch withheld, even if one is
  // passed in; every other combination shows it.
  const isOwnBranch = kind !== 'direct_folder' || mode === 'in_place'
  // The order here is the order on screen. Unknown values are turned into empty strings first, so
  // that one filter at the end can drop their rows.
  return [
    { label: t('taskBar.details.files'), value: filesLabel(session) },
    { label: t('taskBar.details.branch'), value: (isOwnBranch && branch) || '' },
    { label: t('taskBar.details.computer'), value: session.computer_name ?? '' },
    { label: t('taskBar.details.agent'), value: agentName },
    { label: t('taskBar.details.model'), value: modelName },
  ].filter(({ value }) => value !== '')
}
