import { textOf } from '../../../../shared/json'
import { readable } from '../../../lib/message-of'
import { diagnostic } from '../../../../shared/diagnostics'
import { useTexts } from '../../../lib/i18n'
import { openAddress } from '../../../lib/open-address'
import { Icon, type MenuEntry } from '../../../ui'
import { useOrgMode } from '../../lib/feature-flags'
import {
  GOOGLE_DRIVE,
  NOTION,
  pickedFilesOfProject,
  removeFromProject,
  type FileService,
  type ProjectFile,
} from '../../state/connections/picked-files'
import { confirm } from '../../state/dialogs'
import { useWaysToFiles } from '../cloud-files/use-ways-to-files'
import { ItemButton } from '../collection/ItemButton'
import { RailRow } from './RailRow'
import { CONTEXT_SCOPE } from './scope'
import './rail.css'

export const linkedFiles = async (project: string): Promise<readonly LinkedFile[]> => {
  const lists = [GOOGLE_DRIVE, NOTION].map(async (service) =>
    (await pickedFilesOfProject(service, project)).map((file) => ({ service, file })),
  )
  return (await Promise.all(lists)).flat()
}

export interface LinkedFile {
  readonly service: FileService
  readonly file: ProjectFile
}

interface LinkedFilesMenuOptions {
  readonly project: string
  readonly onChanged: () => Promise<void>
  readonly onError: (message: string) => void
}

/** Ways to files that lie with other services. */
export function useLinkedFilesMenu(options: LinkedFilesMenuOptions): readonly MenuEntry[] {
  const { project, onChanged, onError } = options
  const t = useTexts('shell')
  const chat = useTexts('chat')
  const isOrganization = useOrgMode()
  const wayTo = useWaysToFiles(onError)
  const drive = {
    idle: t('rail.context.attachDriveFiles'),
    busy: t('rail.context.connecting'),
    failed: t('rail.context.addDriveFilesFailed'),
  }
  const notion = {
    idle: chat('notionPicker.title'),
    busy: chat('notionPicker.opening'),
    failed: chat('notionPicker.addFailed'),
  }
  const addFromSharePoint = t('rail.context.addFromSharePoint')
  const sharePoint = { idle: addFromSharePoint, busy: addFromSharePoint, failed: '' }
  return [
    wayTo(drive, 'folder', async () => {
      const { addDriveFilesToProject } = await import('../cloud-files/drive')
      // Some may be there though others are not.
      await addDriveFilesToProject(project).finally(onChanged)
    }),
    wayTo(notion, 'doc', async () => {
      const { addNotionPagesToProject } = await import('../cloud-files/notion')
      await addNotionPagesToProject(project)
      await onChanged()
    }),
    !isOrganization &&
      wayTo(sharePoint, 'building', async () => {
        const { startSharePointImport } = await import('../sharepoint/import')
        await startSharePointImport(project)
        await onChanged()
      }),
  ]
}

interface LinkedFileRowProps extends LinkedFilesMenuOptions {
  readonly linked: LinkedFile
}

/** A file that stays where it is, and that the agent may read. */
export function LinkedFileRow({ linked, project, onChanged, onError }: LinkedFileRowProps) {
  const t = useTexts('shell')
  const chat = useTexts('chat')
  const { service, file } = linked
  const [id, url] = [textOf(file['id']), textOf(file['url'])]
  const isPage = service.engine === 'notion'
  const name = textOf(file['name']) || t('rail.context.untitled')
  const remove = async () => {
    const isSure = await confirm({
      title: t('rail.context.removeDriveFileTitle', { name }),
      message: isPage
        ? chat('notionPicker.removeMessage')
        : t('rail.context.removeDriveFileMessage'),
      confirmLabel: t('common.remove'),
      cancelLabel: t('common.keep'),
      destructive: true,
    })
    if (!isSure) return
    const answer = await removeFromProject(service, {
      id,
      connection: file._connectionName,
      project,
    })
    if (!answer.ok) {
      const event = isPage
        ? 'context_remove_notion_page_failed'
        : 'context_remove_drive_file_failed'
      diagnostic(CONTEXT_SCOPE, 'ERROR', event, answer.reason)
      onError(readable(answer.reason, t('rail.context.removeFileFailed')))
    }
    await onChanged()
  }
  return (
    <RailRow
      icon={isPage ? 'doc' : 'folder'}
      title={name}
      tooltip={t(isPage ? 'rail.context.openNamedInNotion' : 'rail.context.openNamedInDrive', {
        name,
      })}
      mark={
        <span
          className="rail-outside"
          title={t(isPage ? 'rail.context.openInNotion' : 'rail.context.openInDrive')}
        >
          <Icon of="externalLink" size={12} />
        </span>
      }
      onOpen={() => {
        if (url) openAddress(url)
      }}
      actions={
        <ItemButton
          of="trash"
          label={t('rail.context.removeFromProjectFilesAriaLabel', { name })}
          tooltip={t('rail.context.removeFromProjectFiles')}
          onClick={() => void remove()}
        />
      }
    />
  )
}
