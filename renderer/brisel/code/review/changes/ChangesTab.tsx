/*
 * Lists a task's changed files, or says why there are none. Files that are delivered are grouped
 * by the workspace folder they belong to; those with a left_out reason follow in a section for
 * each reason. Both kinds are drawn by DiffFile, but only one delivered file, the first at the
 * time of mounting, opens by itself.
 */
import { useState, type ReactNode } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { brandProductName } from '../../../../lib/product-name'
import { EmptyState, Icon } from '../../../../ui'
import type { CodeDiffFile } from '../../../api/coding/records/review'
import type { CodingSession } from '../../../api/coding/records/session'
import { sumDiffStats } from '../../../lib/code-tasks/session'
import { LineCounts } from '../../session/view/facts'
import {
  folderIdOf,
  isDelivered,
  isTracked,
  sessionWorkspaces,
  worksInPlace,
} from '../task-folders'
import { DiffFile } from './DiffFile'
import '../review.css'
import './changes.css'

interface ChangesTabProps {
  readonly session: CodingSession
  readonly files: readonly CodeDiffFile[]
}

/** The changes of a task, file by file. */
export const ChangesTab = (props: ChangesTabProps) =>
  props.files.length > 0 ? (
    <ChangedFiles {...props} />
  ) : (
    <NoChanges isTracked={isTracked(props.session)} />
  )

function ChangedFiles({ session, files }: ChangesTabProps) {
  const t = useTexts('code')
  const folders = sessionWorkspaces(session)
  // Groups follow the order of the session's folders, and folders without changes drop out.
  const groups = folders
    .map((folder) => ({
      folder,
      changed: files.filter((file) => isDelivered(file) && folderIdOf(file) === folder.folder_id),
    }))
    .filter(({ changed }) => changed.length > 0)
  // One that comes in front of it later must not push away what the person reads.
  const [first] = useState(() => groups[0]?.changed[0]?.path)
  // The summary counts all files, the number beside a folder only its delivered ones. Headings
  // depend on the folders of the task, not on the groups: with two folders of which one changed,
  // that one is still named. The place is checked besides the path, because two folders can hold
  // the same path. If b.ts was first and a.ts comes in front of it later, b.ts stays open and a.ts
  // arrives closed.
  return (
    <>
      <p className="review-summary">
        {t('reviewPanel.summary.changedFiles', { count: files.length })}
        <LineCounts {...sumDiffStats(files)} />
      </p>
      {groups.map(({ folder, changed }, place) => (
        <section key={folder.folder_id} aria-label={folder.folder_name}>
          {folders.length > 1 && (
            <h3 className="review-folder">
              <Icon of="folder" size={14} />
              {folder.folder_name}
              <span className="review-count num">{changed.length}</span>
            </h3>
          )}
          {changed.map((file) => (
            <DiffFile
              key={file.path}
              taskId={session.id}
              file={file}
              folderName={folder.folder_name}
              opensAtOnce={place === 0 && file.path === first}
              editsOriginal={worksInPlace(session)}
            />
          ))}
        </section>
      ))}
      {LEFT_OUT.map((why) => (
        <LeftOut key={why} session={session} files={files.filter((file) => file.left_out === why)}>
          {t(`reviewPanel.leftOut.${why}`)}
        </LeftOut>
      ))}
    </>
  )
}

/**
 * These are values of left_out and also the ends of the text keys, so a new reason needs its text
 * as well. Their order is that of the sections.
 */
const LEFT_OUT = ['beside', 'submodule', 'repository'] as const

interface LeftOutProps extends ChangesTabProps {
  /** Why they stay where they are. */
  readonly children: ReactNode
}

function LeftOut({ session, files, children }: LeftOutProps) {
  // Without files the explanation would stand there alone.
  if (files.length === 0) return null
  // One section can mix files of several folders, so the key needs the folder id: README.md from
  // two folders would otherwise give the same key twice.
  return (
    <section>
      <p className="review-file-note">{children}</p>
      {files.map((file) => (
        <DiffFile
          key={`${folderIdOf(file)}/${file.path}`}
          taskId={session.id}
          file={file}
          folderName={file.folder_name ?? ''}
          opensAtOnce={false}
          editsOriginal={worksInPlace(session)}
        />
      ))}
    </section>
  )
}

/**
 * Renamed because isTracked is also the imported function. The two cases need different words:
 * without tracking, an empty list does not show that nothing was changed.
 */
function NoChanges({ isTracked: isKnown }: { readonly isTracked: boolean }) {
  const t = useTexts('code')
  return (
    <>
      <p className="review-summary">
        {t(isKnown ? 'reviewPanel.summary.unchanged' : 'reviewPanel.summary.trackingUnavailable')}
      </p>
      <EmptyState
        title={t(isKnown ? 'reviewPanel.empty.title' : 'reviewPanel.empty.directTitle')}
        description={
          isKnown
            ? t('reviewPanel.empty.description')
            : t('reviewPanel.empty.directDescription', { product: brandProductName() })
        }
      />
    </>
  )
}
