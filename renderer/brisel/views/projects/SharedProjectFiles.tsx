/*
 * Shows the files of a shared project: their paths in a list, and beside it the text of the chosen
 * one with a download button. The listing is loaded by project id and loaded again on a timer and
 * on window focus; it arrives either as a record or as one of two words, and the page renders by
 * which it is. The choice lives beside the list, so it outlasts reloads for as long as a listing
 * is on screen. Reading a file and downloading it are separate requests with separate failures.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { endAll } from '../../../lib/end-all'
import { onEvent } from '../../../lib/page/on-event'
import { host } from '../../../platform/host'
import { Button, Callout } from '../../../ui'
import {
  downloadSharedProjectFile,
  listSharedProjectFiles,
  readSharedProjectFile,
  type FileListing,
  type FileRecord,
} from '../../api/projects'
import { CollectionHeader } from '../../components/collection/CollectionHeader'
import { CollectionPage } from '../../components/collection/CollectionPage'
import { useLoad } from '../../components/common/use-load'
import { projectDisplayName } from '../../lib/project-names'
import type { ProjectRecord } from '../../lib/projects'
import { saveBlobAs } from '../../state/auth-files'
import { navigateTo } from '../../state/navigation'
import { SharedProjectReference } from './ProjectItem'
import './projects.css'

const LOOK_AGAIN_MS = 15_000

interface SharedProjectFilesProps {
  readonly project: ProjectRecord
}

/** What another member shares, to be read and nothing else. */
export function SharedProjectFiles({ project }: SharedProjectFilesProps) {
  const t = useTexts('projects')
  const name = projectDisplayName(project)
  const listing = useSharedFiles(project.id ?? '')
  return (
    <CollectionPage name={`shared ${project.id}`}>
      <CollectionHeader
        crumbs={[
          {
            label: t('sharedProjectFiles.projectsCrumb'),
            title: t('sharedProjectFiles.allProjects'),
            onClick: () => navigateTo('projects'),
          },
        ]}
        current={name}
        title={name}
        subtitle={
          <>
            {t('sharedProjectFiles.sharedReadOnly')}
            <SharedProjectReference project={project} />
            {t('sharedProjectFiles.intro')}
          </>
        }
      />
      {listing === 'unavailable' && (
        <Callout variant="danger">{t('sharedProjectFiles.unavailable')}</Callout>
      )}
      {listing === 'loading' && (
        <p className="shared-files-note">{t('sharedProjectFiles.loadingFiles')}</p>
      )}
      {typeof listing === 'object' && <Files projectId={project.id ?? ''} listing={listing} />}
    </CollectionPage>
  )
}

/** Looked at again and again: its owner may add files, or take it back. */
function useSharedFiles(projectId: string): FileListing | 'loading' | 'unavailable' {
  const { value, error, isLoading, reload } = useLoad(projectId, '', () =>
    listSharedProjectFiles(projectId),
  )
  // As an effect event this sees the `isLoading` and `reload` of the latest render. The effect
  // below can therefore keep an empty dependency list and a single timer, where a plain closure
  // would hold on to the values of the first render.
  const lookAgain = useEffectEvent(() => {
    // A tick or a focus that comes while a load is under way is dropped, so slow answers don't
    // pile up requests.
    if (!isLoading) void reload()
  })
  useEffect(() => {
    const timer = setInterval(lookAgain, LOOK_AGAIN_MS)
    // The interval and the focus listener have to end together on unmount, or lookups would go on
    // for a page that is gone.
    return endAll([() => clearInterval(timer), onEvent(window, 'focus', lookAgain)])
  }, [])
  // An error outranks whatever value there is, so files stop showing once a lookup fails. That
  // also unmounts the list and with it the chosen file. Without an error, a missing value means
  // that the first answer is still to come.
  return error === undefined ? (value ?? 'loading') : 'unavailable'
}

interface FilesProps {
  readonly projectId: string
  readonly listing: FileListing
}

function Files({ projectId, listing }: FilesProps) {
  const t = useTexts('projects')
  // The record is kept as it was when pressed. Rows compare by `path` and not by object, because a
  // reload can bring new objects for the same files.
  const [chosen, setChosen] = useState<FileRecord | null>(null)
  const { files, truncated } = listing
  return (
    <section className="shared-files" aria-label={t('sharedProjectFiles.ariaLabel')}>
      <div className="shared-files-list">
        <h2>{t('sharedProjectFiles.files')}</h2>
        {files.length === 0 && (
          <p className="shared-files-note">{t('sharedProjectFiles.noFiles')}</p>
        )}
        {files.map((file) => (
          <button
            key={file.path}
            type="button"
            className="cut"
            title={file.path}
            aria-pressed={file.path === chosen?.path}
            onClick={() => setChosen(file)}
          >
            {file.path}
          </button>
        ))}
        {truncated && <p className="shared-files-note">{t('sharedProjectFiles.truncated')}</p>}
      </div>
      <div className="shared-file">
        {chosen ? (
          <SharedFile key={chosen.path} projectId={projectId} file={chosen} />
        ) : (
          <p className="shared-files-note">{t('sharedProjectFiles.selectFile')}</p>
        )}
      </div>
    </section>
  )
}

interface SharedFileProps {
  readonly projectId: string
  readonly file: FileRecord
}

/**
 * The caller keys this by path, so another file starts anew, with no download failure left from
 * the one before.
 */
function SharedFile({ projectId, file: { path, name } }: SharedFileProps) {
  const t = useTexts('projects')
  // Project and path both go into the key, since the same path can exist in two projects.
  const { value, error } = useLoad(`${projectId} ${path}`, '', () =>
    readSharedProjectFile(projectId, path),
  )
  const [isUnavailable, setIsUnavailable] = useState(false)
  const head = useRef<HTMLElement>(null)
  // True once reading has settled either way, with text or with an error.
  const isRead = value !== undefined || error !== undefined
  // Waits for the result because the content below the header changes height then. With `nearest`
  // nothing moves if the header is in view already, and the second `?.` lets this pass where the
  // DOM has no `scrollIntoView`.
  useEffect(() => {
    if (isRead) head.current?.scrollIntoView?.({ block: 'nearest' })
  }, [isRead])
  const download = async () => {
    try {
      // Only after the whole blob has arrived and was handed on is an earlier failure cleared; a
      // throw from either step ends in the callout.
      saveBlobAs(await downloadSharedProjectFile(projectId, path), name)
      setIsUnavailable(false)
    } catch {
      setIsUnavailable(true)
    }
  }
  // A failed download is named before a failed read, and either one takes the place of the text.
  // With neither, this is `false` and the loading note or the content shows.
  const problem = isUnavailable
    ? t('sharedProjectFiles.downloadUnavailable')
    : error !== undefined && t('sharedProjectFiles.notText')
  return (
    <>
      <header ref={head}>
        <span className="grow cut" title={path}>
          {path}
        </span>
        {!host.isMobileShell && (
          <Button size="sm" onClick={() => void download()}>
            {t('sharedProjectFiles.download')}
          </Button>
        )}
      </header>
      {problem && <Callout variant="danger">{problem}</Callout>}
      {!problem && !value && (
        <p className="shared-files-note">{t('sharedProjectFiles.loadingFile')}</p>
      )}
      {!problem && value && <pre>{value.content}</pre>}
    </>
  )
}
