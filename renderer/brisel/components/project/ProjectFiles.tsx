import { useTexts } from '../../../lib/i18n'
import { cx, Icon, IconButton } from '../../../ui'
import { useFileDrop } from '../common/use-file-drop'
import { useFileChooser } from '../common/use-file-chooser'
import { CutMiddle } from '../common/CutMiddle'
import './new-project.css'

interface ProjectFilesProps {
  readonly files: readonly File[]
  readonly onChange: (files: readonly File[]) => void
}

const isSameFile = (one: File, other: File): boolean =>
  one.name === other.name && one.size === other.size

/** Files that the project begins with. */
export function ProjectFiles({ files, onChange }: ProjectFilesProps) {
  const t = useTexts('projects')
  const add = (given: readonly File[]) =>
    onChange(
      given.reduce<readonly File[]>(
        (all, file) => (all.some((one) => isSameFile(one, file)) ? all : [...all, file]),
        files,
      ),
    )
  const { chooser, chooseFiles } = useFileChooser(add)
  const { isDragging, dropHandlers } = useFileDrop({ onFiles: add })
  return (
    <div className="field">
      <span className="field-label">
        {t('newProjectModal.filesLabel')}{' '}
        <span className="field-optional">{t('newProjectModal.optional')}</span>
      </span>
      <button
        type="button"
        className={cx('new-project-drop', isDragging && 'is-dragging')}
        onClick={chooseFiles}
        {...dropHandlers}
      >
        {t('newProjectModal.dropFiles')}{' '}
        <span className="new-project-browse">{t('newProjectModal.clickToBrowse')}</span>
        <small>{t('newProjectModal.dropHint')}</small>
      </button>
      {chooser}
      <AttachedFilesList
        files={files}
        onRemove={(file) => onChange(files.filter((one) => one !== file))}
      />
    </div>
  )
}

interface AttachedFilesListProps {
  readonly files: readonly File[]
  readonly onRemove: (file: File) => void
}

function AttachedFilesList({ files, onRemove }: AttachedFilesListProps) {
  const t = useTexts('projects')
  if (files.length === 0) return null
  return (
    <ul className="new-project-files">
      {files.map((file) => (
        <li key={`${file.name} ${file.size}`}>
          <Icon of="doc" size={14} />
          <CutMiddle text={file.name} />
          <span className="new-project-size">
            {t('newProjectModal.fileSizeKb', { size: Math.ceil(file.size / 1024) })}
          </span>
          <IconButton
            of="close"
            size="xs"
            label={t('newProjectModal.remove')}
            onClick={() => onRemove(file)}
          />
        </li>
      ))}
    </ul>
  )
}
