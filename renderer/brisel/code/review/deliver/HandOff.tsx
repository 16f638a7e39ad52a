/*
 * Shows where a task's changes lie: the project, and for each folder its name, path and, if it has
 * one, its branch. For a local task, buttons that open the folders follow. Both parts walk the
 * same folder list, and FolderButtons works out for one folder which places can be opened and what
 * they are called.
 */
import { Fragment } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Badge, Button, Icon } from '../../../../ui'
import type { CodingSession, SessionWorkspace } from '../../../api/coding/records/session'
import { openFile } from '../../../state/actions/files'
import { FilePath } from '../../session/view/facts'
import { isLocal, sessionWorkspaces, worksInPlace } from '../task-folders'
import './deliver.css'

interface HandOffProps {
  readonly session: CodingSession
}

/** Where the changes lie. */
export function HandOff({ session }: HandOffProps) {
  const t = useTexts('code')
  const folders = sessionWorkspaces(session)
  return (
    <section>
      <h3>{t('reviewPanel.deliver.heading')}</h3>
      <dl className="deliver-facts">
        {session.project_name && (
          <>
            <dt>{t('reviewPanel.deliver.project')}</dt>
            <dd>{session.project_name}</dd>
          </>
        )}
        {folders.map((folder) => (
          <Fragment key={folder.folder_id}>
            <dt className="cut">{folder.folder_name}</dt>
            <dd>
              <FilePath path={folder.workspace_path} isShort />
            </dd>
            {folder.task_branch && (
              <>
                <dt>{t('reviewPanel.deliver.branch')}</dt>
                <dd>
                  <Badge size="sm" variant="muted" className="mono">
                    <span className="cut">{folder.task_branch}</span>
                  </Badge>
                </dd>
              </>
            )}
          </Fragment>
        ))}
      </dl>
      {isLocal(session) &&
        folders.map((folder) => (
          <FolderButtons
            key={folder.folder_id}
            folder={folder}
            isInPlace={worksInPlace(session)}
            isOnly={folders.length === 1}
          />
        ))}
    </section>
  )
}

interface FolderButtonsProps {
  readonly folder: SessionWorkspace
  readonly isInPlace: boolean
  /**
   * With a single folder its name is left out beside the buttons, as there is nothing to tell it
   * apart from.
   */
  readonly isOnly: boolean
}

function FolderButtons({ folder, isInPlace, isOnly }: FolderButtonsProps) {
  const t = useTexts('code')
  const { workspace_path: path, source_path: source, workspace_kind: kind } = folder
  // A folder without a workspace path gets no buttons at all, not even for its source. Its name is
  // still listed among the facts above.
  if (!path) return null
  const isOriginal = kind === 'direct_folder'
  // The kind of folder decides first: anything but `direct_folder` is called an isolated copy. A
  // direct folder is "yours" if the task works in place, and the original otherwise.
  const name = isOriginal
    ? isInPlace
      ? 'openYourFolder'
      : 'openOriginalFolder'
    : 'openIsolatedCopy'
  // The second entry becomes false where the source is the same as the path or empty, and the
  // filter takes it out. With path /work/a and source /home/a there are two buttons; with /home/a
  // for both there is one. This also keeps `at` distinct, which the buttons need as their key.
  const buttons = [
    { label: t(`reviewPanel.deliver.${name}`), at: path },
    source !== path &&
      source !== '' && { label: t('reviewPanel.deliver.openOriginal'), at: source },
  ].filter((button) => button !== false)
  return (
    <div className="deliver-links">
      {!isOnly && <span className="deliver-second cut">{folder.folder_name}</span>}
      {buttons.map(({ label, at }) => (
        <Button key={at} variant="subtle" size="sm" title={at} onClick={() => void openFile(at)}>
          <Icon of="openFolder" size={14} />
          {label}
        </Button>
      ))}
    </div>
  )
}
