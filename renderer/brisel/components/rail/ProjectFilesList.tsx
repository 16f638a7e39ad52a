import { useEffect, useEffectEvent } from 'react'
import { diagnostic } from '../../../../shared/diagnostics'
import { plainName } from '../../../../shared/text/plain-name'
import { useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { onEvent } from '../../../lib/page/on-event'
import { usePassingTime } from '../../../lib/passing-time'
import { useAct } from '../../../lib/use-act'
import { host } from '../../../platform/host'
import { Icon } from '../../../ui'
import {
  deleteProjectFile,
  listProjectFiles,
  uploadProjectFiles,
  type FileRecord,
} from '../../api/projects'
import { compareNames } from '../../lib/compare-names'
import { projectUploadSummary } from '../../lib/project-uploads'
import type { ProjectRecord } from '../../lib/projects'
import { confirm } from '../../state/dialogs'
import { FileDropOverlay, useFileDrop } from '../common/use-file-drop'
import { ItemButton } from '../collection/ItemButton'
import { MoreActionsMenu } from '../collection/MoreActionsMenu'
import { canDeleteFile, isInstructions, projectFile } from '../context-file/context-file'
import { openContextFile } from '../context-file/open'
import { useFileChooser } from '../common/use-file-chooser'
import { fileIcon } from '../artifact/rail-artifacts'
import { RailHeading } from './RailCard'
import { LinkedFileRow, linkedFiles, useLinkedFilesMenu } from './LinkedFiles'
import { RailHint, RailRow, useFirstFiles } from './RailRow'
import { CONTEXT_SCOPE } from './scope'
import { shortAge } from './short-age'
import { type Seen, useLoad } from '../common/use-load'
import './rail.css'

const isHidden = (path: string): boolean => path.split('/').some((part) => part.startsWith('.'))

const nameOf = ({ path }: FileRecord): string => path.slice(path.lastIndexOf('/') + 1)

/** Files of the same name lie in different folders. */
function namesMetAgain(files: readonly FileRecord[]): ReadonlySet<string> {
  const met = new Set<string>()
  const again = files.map(nameOf).filter((name) => met.has(name) || !met.add(name))
  return new Set(again)
}

/** The instructions, then what changed last. */
const listed = (files: readonly FileRecord[]): readonly FileRecord[] =>
  files
    .filter((file) => !file.is_dir && (isInstructions(file) || !isHidden(file.path)))
    .toSorted(
      (one, other) =>
        Number(isInstructions(other)) - Number(isInstructions(one)) ||
        (other.modified ?? 0) - (one.modified ?? 0) ||
        compareNames(one.path, other.path),
    )

interface ProjectFilesListProps {
  readonly project: ProjectRecord
  readonly refreshKey: string
}

/** By the project's id: another organisation may have one of the same name. */
const seenFiles: Seen<Awaited<ReturnType<typeof listProjectFiles>>> = new Map()
const seenLinked: Seen<Awaited<ReturnType<typeof linkedFiles>>> = new Map()

/** The files that every task of the project can read. */
export function ProjectFilesList({ project, refreshKey }: ProjectFilesListProps) {
  const t = useTexts('shell')
  const name = project.name ?? ''
  const { value, reload } = useLoad(
    project.id ?? name,
    refreshKey,
    () => listProjectFiles(name, { forceFresh: true }),
    seenFiles,
  )
  useToldChanges(name, reload)
  const { upload, isUploading, error, setError } = useUpload(name, reload)
  const { chooser, chooseFiles } = useFileChooser(upload)
  const { isDragging, dropHandlers } = useFileDrop({ onFiles: upload, disabled: isUploading })
  const files = listed(value?.files ?? [])
  const { shown, more } = useFirstFiles(files)
  const twins = namesMetAgain(files)
  const linked = useLoad(project.id ?? name, refreshKey, () => linkedFiles(name), seenLinked)
  const linking = { project: name, onChanged: linked.reload, onError: setError }
  const services = useLinkedFilesMenu(linking)
  const count = files.length + (linked.value?.length ?? 0)
  return (
    <div className="rail-list" {...dropHandlers}>
      <RailHeading title={t('rail.context.projectFiles')} count={count}>
        <MoreActionsMenu
          icon="plus"
          label={t(isUploading ? 'rail.context.uploading' : 'rail.context.addToProject')}
          width={220}
          disabled={isUploading}
          items={() => [
            {
              label: t('rail.context.attachFiles'),
              icon: <Icon of="paperclip" size={14} />,
              onClick: chooseFiles,
            },
            ...services,
          ]}
        />
      </RailHeading>
      {error && (
        <p className="rail-error" role="alert">
          {error}
        </p>
      )}
      {value && count === 0 && !isUploading && (
        <RailHint icon="upload" text={t('rail.context.emptyProjectFiles')} onClick={chooseFiles} />
      )}
      {shown.map((file) => (
        <ProjectFileRow
          key={file.path}
          project={project}
          file={file}
          hasTwin={twins.has(nameOf(file))}
          onChanged={reload}
          onError={setError}
        />
      ))}
      {more}
      {linked.value?.map((one) => (
        <LinkedFileRow
          key={`${one.service.engine} ${String(one.file['id'])}`}
          linked={one}
          {...linking}
        />
      ))}
      {value?.truncated && <p className="rail-note">{t('rail.context.truncated')}</p>}
      <FileDropOverlay active={isDragging} label={t('rail.context.dropToAdd')} />
      {chooser}
    </div>
  )
}

/** Whoever puts files into a project from elsewhere tells so by an event of the window. */
function useToldChanges(name: string, reload: () => Promise<void>): void {
  const onTold = useEffectEvent((event: Event) => {
    const { detail } = event as CustomEvent<{ readonly project?: string } | null>
    if (detail?.project === name) void reload()
  })
  useEffect(() => onEvent(window, 'vekko:project-files-changed', onTold), [])
}

function useUpload(name: string, reload: () => Promise<void>) {
  const t = useTexts('shell')
  const { isBusy: isUploading, error, setError, run } = useAct()
  const upload = (files: readonly File[]) =>
    void run(async () => {
      const answer = await uploadProjectFiles(name, files)
      await reload()
      setError(projectUploadSummary(answer))
    }, t('rail.context.uploadFailed'))
  return { upload, isUploading, error, setError }
}

interface ProjectFileRowProps {
  readonly project: ProjectRecord
  readonly file: FileRecord
  /** Another one has the same name: the folder tells them apart. */
  readonly hasTwin: boolean
  readonly onChanged: () => Promise<void>
  readonly onError: (message: string) => void
}

function ProjectFileRow({ project, file, hasTwin, onChanged, onError }: ProjectFileRowProps) {
  usePassingTime()
  const t = useTexts('shell')
  const { path, size = 0, modified = 0 } = file
  const folder = path.slice(0, Math.max(0, path.lastIndexOf('/')))
  const canDelete = canDeleteFile(project, file, host.isWeb)
  const remove = async () => {
    const isSure = await confirm({
      title: t('rail.context.deleteFileTitle', { name: path }),
      message: t('rail.context.deleteFileMessage'),
      confirmLabel: t('common.delete'),
      cancelLabel: t('common.keep'),
      destructive: true,
    })
    if (!isSure) return
    try {
      await deleteProjectFile(project.name ?? '', path)
    } catch (error) {
      diagnostic(CONTEXT_SCOPE, 'ERROR', 'context_delete_file_failed', error)
      onError(messageOf(error, t('rail.context.deleteFileFailed')))
    }
    await onChanged()
  }
  return (
    <RailRow
      icon={fileIcon(/\.[^./]+$/.exec(path)?.[0] ?? '')}
      title={isInstructions(file) ? t('rail.context.instructions') : plainName(nameOf(file))}
      isFileName={!isInstructions(file)}
      lines={[hasTwin && !isInstructions(file) ? folder : null]}
      tooltip={size > 0 ? `${path} · ${Math.ceil(size / 1024)} KB` : path}
      when={modified > 0 ? shortAge(modified * 1000) : null}
      onOpen={() =>
        void openContextFile(projectFile(project, file, canDelete), () => void onChanged())
      }
      actions={
        canDelete && (
          <ItemButton
            of="trash"
            label={t('rail.context.deleteFileAriaLabel', { name: path })}
            tooltip={t('rail.context.deleteFile')}
            onClick={() => void remove()}
          />
        )
      }
    />
  )
}
