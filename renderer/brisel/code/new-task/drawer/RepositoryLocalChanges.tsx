/*
 * Shows the uncommitted changes of one repository, first as a list of paths and on request as a
 * diff per file. The list comes straight from the status that the parent passes in. The diff is
 * fetched only once the section is opened, because LocalDiff mounts then and starts the load.
 * Closing unmounts it, so the next opening begins from nothing. Text patches go through hunksOf to
 * DiffPatchView, while a binary file gets a note instead.
 */
import { useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { Button, Callout, Collapsible, Icon, Spinner } from '../../../../ui'
import { codingApi } from '../../../api/coding/client'
import type { RepositoryStatus } from '../../../api/coding/records/projects'
import type { CodeDiffFile } from '../../../api/coding/records/review'
import { DiffPatchView } from '../../session/diffs/DiffPatchView'
import { hunksOf } from '../../session/diffs/unified-diff'
import { FilePath, LineCounts } from '../../session/view/facts'
import { useLoad } from '../../../components/common/use-load'
import './drawer.css'

interface RepositoryLocalChangesProps {
  readonly projectId: string
  /** Of the repository. */
  readonly name: string
  readonly status: RepositoryStatus
}

/** What the person has changed in a repository and not committed. */
export function RepositoryLocalChanges({ projectId, name, status }: RepositoryLocalChangesProps) {
  const { change_count: count, changes } = status
  const t = useTexts('code')
  const [isOpen, setIsOpen] = useState(false)
  // The status may list fewer paths than it counts. With a change_count of 12 and 10 paths, more
  // is 2 and the list ends in a row for those 2; at 0 that row is left out.
  const more = count - changes.length
  return (
    <section className="local-changes" aria-label={t('repositoryLocalChanges.ariaLabel', { name })}>
      <header>
        <Icon of="warning" size={14} />
        <h3>{t('repositoryLocalChanges.heading', { name, count })}</h3>
        <Button
          variant="subtle"
          size="xs"
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        >
          {t(isOpen ? 'repositoryLocalChanges.hideDiff' : 'repositoryLocalChanges.viewDiff')}
        </Button>
      </header>
      {isOpen ? (
        <LocalDiff projectId={projectId} status={status} onClose={() => setIsOpen(false)} />
      ) : (
        <ul>
          {changes.map((path) => (
            <li key={path}>
              <Icon of="file" size={14} />
              <FilePath path={path} />
            </li>
          ))}
          {more > 0 && <li>{t('repositoryLocalChanges.moreFiles', { count: more })}</li>}
        </ul>
      )}
    </section>
  )
}

interface LocalDiffProps {
  readonly projectId: string
  readonly status: RepositoryStatus
  readonly onClose: () => void
}

function LocalDiff({ projectId, status, onClose }: LocalDiffProps) {
  const t = useTexts('code')
  const { resource_id: id } = status
  // Each look at the repository brings a new status, and the diff belongs to it.
  const [look, setLook] = useState({ status, count: 0 })
  // Setting state while rendering makes React render again at once, and storing the new status
  // ends the repetition. The comparison is by identity, so the parent must pass the same object
  // until a new look arrives, or the count rises with each of its renders.
  if (look.status !== status) setLook({ status, count: look.count + 1 })
  // The count gives useLoad a string that changes with the status: "0" for the first one, "1" for
  // the next.
  const { value, error } = useLoad(`${projectId} ${id}`, String(look.count), () =>
    codingApi.repositoryDiff(projectId, id),
  )
  // Tested before the value, so an error wins over a diff that is still held. The button only
  // closes the section; opening it again mounts a new LocalDiff, and that is the retry.
  if (error !== undefined) {
    return (
      <Callout
        variant="danger"
        actions={
          <Button size="sm" onClick={onClose}>
            {t('repositoryLocalChanges.closeAndRetry')}
          </Button>
        }
      >
        {messageOf(error, t('repositoryLocalChanges.loadError'))}
      </Callout>
    )
  }
  // An empty array is truthy, so a finished load without files passes this line and reaches the
  // note below.
  if (!value) return <Spinner className="local-diff-note" />
  if (value.length === 0) {
    return <p className="local-diff-note">{t('repositoryLocalChanges.noChanges')}</p>
  }
  return value.map((file) => <ChangedFile key={file.path} file={file} />)
}

function ChangedFile({ file }: { readonly file: CodeDiffFile }) {
  const t = useTexts('code')
  return (
    <Collapsible
      className="local-diff-file"
      title={
        <>
          <Icon of="file" size={14} />
          <FilePath path={file.path} />
        </>
      }
      meta={<LineCounts {...file} />}
    >
      {file.binary ? (
        <p className="local-diff-note">{t('repositoryLocalChanges.binary')}</p>
      ) : (
        <DiffPatchView patch={hunksOf(file.patch)} />
      )}
    </Collapsible>
  )
}
