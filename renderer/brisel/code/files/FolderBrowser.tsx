/*
 * Lists one folder and the steps that lead to it, so that a person can go down into a folder, back
 * up, or open a file. The current path belongs to the caller: a click only reports the path or
 * file wanted, and the list changes once new props arrive. While `entries` is undefined, neither
 * rows nor the note about an empty folder are shown.
 */
import { useTexts } from '../../../lib/i18n'
import { Icon } from '../../../ui'
import type { WorkspaceEntry } from '../../api/coding/operations/files'
import { visibleText } from '../../lib/hidden-characters'
import type { FilePlace } from './use-open-file'
import './files.css'

interface FolderBrowserProps {
  /** Of the folder that all paths begin at. */
  readonly name: string
  /**
   * Relative to the top folder and joined by slashes; empty for the top folder itself.
   */
  readonly path: string
  /** Undefined until they are known. */
  readonly entries: readonly WorkspaceEntry[] | undefined
  readonly onOpenFolder: (path: string) => void
  /**
   * Gets the entry as it is, which therefore has to carry `resource_id` and `path`.
   */
  readonly onOpenFile: (place: FilePlace) => void
}

/** Goes from folder to folder. */
export function FolderBrowser(props: FolderBrowserProps) {
  const { name, path, entries, onOpenFolder, onOpenFile } = props
  const t = useTexts('code')
  // Splitting an empty string gives one empty step, which would put a nameless button behind the
  // top folder.
  const steps = path === '' ? [] : path.split('/')
  // For `src/lib/ui`, a count of 0 gives the top folder, 2 gives `src/lib`, and 3 the full path.
  // `name` stands first in the row of steps, so a button's index is also its count.
  const pathTo = (count: number) => steps.slice(0, count).join('/')
  return (
    <>
      <div className="files-path">
        {[name, ...steps].map((step, place) => (
          <span key={pathTo(place)} className="cut">
            <button
              type="button"
              aria-current={place === steps.length ? 'location' : undefined}
              onClick={() => onOpenFolder(pathTo(place))}
            >
              {step}
            </button>
          </span>
        ))}
      </div>
      <div className="files-body">
        {path !== '' && (
          <button
            type="button"
            className="files-entry"
            onClick={() => onOpenFolder(pathTo(steps.length - 1))}
          >
            <Icon of="arrowLeft" size={14} />
            <span className="cut">{t('filesPanel.back')}</span>
          </button>
        )}
        {entries?.map((entry) => {
          // Whatever is not a directory is opened as a file.
          const isFolder = entry.kind === 'directory'
          return (
            <button
              key={entry.path}
              type="button"
              className="files-entry"
              title={visibleText(entry.name)}
              onClick={() => (isFolder ? onOpenFolder(entry.path) : onOpenFile(entry))}
            >
              <Icon of={isFolder ? 'folder' : 'code'} size={14} />
              <span className="cut">{visibleText(entry.name)}</span>
              {isFolder && <Icon of="chevRight" size={12} />}
            </button>
          )
        })}
        {entries?.length === 0 && <p className="files-wait">{t('filesPanel.folderEmpty')}</p>}
      </div>
    </>
  )
}
