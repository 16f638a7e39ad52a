/** Where a task works, and what can therefore be done with its changes. */
import { host } from '../../../platform/host'
import type { CodeDiffFile } from '../../api/coding/records/review'
import type { CodingSession, SessionWorkspace } from '../../api/coding/records/session'
import { shortenPath } from '../../lib/code-tasks/list'

/** Tasks from before there were several folders name none. */
const ONLY_FOLDER = 'folder'

export const folderIdOf = ({ folder_id: id }: Pick<CodeDiffFile, 'folder_id'>): string =>
  id || ONLY_FOLDER

export function sessionWorkspaces(session: CodingSession): readonly SessionWorkspace[] {
  if (session.workspaces.length > 0) return session.workspaces
  const { source_path: source = '', workspace_path: path = '', workspace_kind: kind = '' } = session
  return [
    {
      folder_id: ONLY_FOLDER,
      folder_name: shortenPath(source),
      source_path: source,
      workspace_path: path,
      workspace_kind: kind,
      source_dirty: session.source_dirty,
      repository_root: session.repository_root,
      base_revision: session.base_revision,
    },
  ]
}

/** The agent edits the person's own folder. */
export const worksInPlace = ({ workspace_mode: mode }: CodingSession): boolean =>
  mode === 'in_place'

export const isLocal = ({ computer_is_local: local }: CodingSession): boolean => local !== false

const hasGitBaseline = ({ workspace_kind: kind, base_revision: base }: SessionWorkspace): boolean =>
  kind === 'git_worktree' || (kind === 'direct_folder' && !!base)

/** Without git nobody knows what was there before. */
export const isTracked = (session: CodingSession): boolean =>
  sessionWorkspaces(session).some(
    (folder) => folder.workspace_kind !== 'direct_folder' || hasGitBaseline(folder),
  )

export const canApplyLocally = (session: CodingSession): boolean =>
  isLocal(session) &&
  !worksInPlace(session) &&
  (session.workspace_kind !== 'direct_folder' || session.workspaces.length > 0)

export const offersPullRequests = (session: CodingSession): boolean =>
  host.offers.connectors &&
  !!session.project_id &&
  !worksInPlace(session) &&
  sessionWorkspaces(session).some(({ workspace_kind: kind }) => kind === 'git_worktree')

/** A task of a project commits on its way to a pull request. */
export const offersGitOptions = (session: CodingSession): boolean =>
  isLocal(session) &&
  sessionWorkspaces(session).some(hasGitBaseline) &&
  (!session.project_id || worksInPlace(session))

/** The others are only named, and stay where they are. */
export const isDelivered = ({ left_out: why }: CodeDiffFile): boolean => why === undefined

/** Differs as soon as any change does. */
export const diffFingerprint = (files: readonly CodeDiffFile[]): string =>
  files.map((file) => [folderIdOf(file), file.status, file.path, file.patch].join('\0')).join('\0')
