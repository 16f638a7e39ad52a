/*
 * Lets the person browse the folders of a task, search them and view a file, all in one panel.
 * `place` holds the resource and folder, useFileSearch the query and useOpenFile the file; body()
 * picks what shows from these, with a search before an open file and a file before the folder.
 * Whatever leads elsewhere has to clear what would cover the new place. Folder and file are also
 * read again when the live diff changes and on a timer.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { lookAgain } from '../../../lib/page/look-again'
import { useDelayedFlag } from '../../../lib/use-delayed-flag'
import { Callout, EmptyState, Spinner } from '../../../ui'
import { workspaceFilesApi } from '../../api/coding/operations/files'
import type { CodingSession } from '../../api/coding/records/session'
import { useLoad } from '../../components/common/use-load'
import { useLiveSession } from '../session/live/use-code-session-live'
import { PanelHead } from '../places/PanelHead'
import { FileHits } from './FileHits'
import { FilesTools } from './FilesTools'
import { FileViewer } from './FileViewer'
import { FolderBrowser } from './FolderBrowser'
import { useFileSearch } from './use-file-search'
import { useOpenFile } from './use-open-file'
import './files.css'

/** Quicker than this, nobody has to be told that something loads. */
const LOADING_SHOWS_MS = 250

interface CodeFilesPanelProps {
  readonly session: CodingSession
}

/** Looks into the working copy of a task, and brings what is found there into the prompt. */
export function CodeFilesPanel({ session: { id } }: CodeFilesPanelProps) {
  const t = useTexts('code')
  const resources = useLoad(id, '', () => workspaceFilesApi.resources(id))
  const all = resources.value ?? []
  const [place, setPlace] = useState({ resourceId: '', path: '' })
  // An id that isn't in the list, as before anything was chosen, falls back to the first resource.
  const resource = all.find((one) => one.id === place.resourceId) ?? all[0]
  const search = useFileSearch(id, resource?.id)
  const opened = useOpenFile(id, (file) => {
    // Sets the folder that shows once the file is closed: 'src/app/main.ts' gives 'src/app'. For
    // 'README.md' lastIndexOf is -1, and without Math.max the slice would give 'README.m' instead
    // of the top folder.
    setPlace({
      resourceId: file.resource_id,
      path: file.path.slice(0, Math.max(0, file.path.lastIndexOf('/'))),
    })
    search.setQuery('')
  })
  const { file } = opened
  // Another folder changes only the details and another resource changes the subject, so the two
  // count as different kinds of change for useLoad.
  const entries = useLoad(resource ? `${id} ${resource.id}` : null, place.path, () =>
    workspaceFilesApi.entries(id, resource?.id ?? '', place.path),
  )
  // Only the folder and the open file are read anew; the list of resources and the search hits
  // stay as they are.
  useOthersWork(id, () => {
    if (resource) void entries.refresh()
    void opened.refresh()
  })

  const isSearching = search.query !== ''
  // The one read that the view waits for: the resources until one is known, then the search or the
  // folder.
  const load = !resource ? resources : isSearching ? search : entries
  const refusal = (reason: unknown, otherwise: string) =>
    reason ? messageOf(reason, otherwise) : ''
  // One message at most, the open file's first. A folder that can't be read goes unmentioned while
  // a file covers it.
  const error =
    opened.error ||
    refusal(resources.error, t('filesPanel.errors.loadFiles')) ||
    (isSearching
      ? refusal(search.error, t('filesPanel.errors.search'))
      : !file && refusal(entries.error, t('filesPanel.errors.openFolder')))
  const isSlow = useDelayedFlag((load.isLoading && !file) || opened.isLoading, LOADING_SHOWS_MS)
  const isNamed = all.length > 1

  const openFolder = (path: string) => {
    // Without this the open file would go on covering the folder, since body() looks for a file
    // first.
    opened.close()
    setPlace({ resourceId: resource?.id ?? '', path })
  }
  const body = () => {
    // A file already in view stays there while another loads, unless a search covers it.
    if (isSlow && !(file && !isSearching)) {
      return (
        <p className="files-wait">
          <Spinner /> {t('filesPanel.loading')}
        </p>
      )
    }
    if (!resource) {
      return (
        resources.value && (
          <EmptyState
            title={t('filesPanel.empty.title')}
            description={t('filesPanel.empty.description')}
          />
        )
      )
    }
    // Typing a query only covers an open file; emptying the query shows it again.
    if (isSearching) {
      return (
        <FileHits
          hits={search.hits}
          words={search.query}
          isNamed={isNamed}
          isSettled={!search.isLoading && !error}
          onOpen={opened.open}
        />
      )
    }
    if (file) {
      return <FileViewer taskId={id} file={file} opened={opened} isOneOfSeveral={isNamed} />
    }
    return (
      <FolderBrowser
        name={resource.name}
        path={place.path}
        entries={entries.value}
        onOpenFolder={openFolder}
        onOpenFile={opened.open}
      />
    )
  }
  return (
    <section id="code-files-panel" className="files" aria-label={t('filesPanel.ariaLabel')}>
      <PanelHead
        of="files"
        title={t('filesPanel.title')}
        about={t('filesPanel.eyebrow')}
        closeLabel={t('filesPanel.closeAriaLabel')}
      />
      {resource && (
        <FilesTools
          resources={all}
          current={resource}
          query={search.query}
          onQuery={search.setQuery}
          onChoose={(resourceId) => {
            // File, query and path all belong to the resource that is left, so none may be carried
            // over.
            opened.close()
            search.setQuery('')
            setPlace({ resourceId, path: '' })
          }}
        />
      )}
      {error && (
        <Callout variant="danger" className="files-error">
          {error}
        </Callout>
      )}
      {body()}
    </section>
  )
}

const LOOK_MS = 5000

/** While the person looks at its files, the agent changes them, and they do so themselves elsewhere. */
function useOthersWork(taskId: string, onChange: () => void): void {
  const { diff } = useLiveSession(taskId)
  // Effects below start once or only with a new diff, yet through this they call the latest
  // onChange, with the resource and file of the present render.
  const tell = useEffectEvent(onChange)
  // Runs on mount, too, not just when the diff changes.
  useEffect(() => tell(), [diff])
  useEffect(() => lookAgain(() => tell(), LOOK_MS), [])
}
