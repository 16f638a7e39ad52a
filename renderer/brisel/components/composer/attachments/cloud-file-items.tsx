/*
 * Makes the menu rows that bring in files from Google Drive, Notion and SharePoint. It first
 * settles which project the files belong to, then gives useWaysToFiles the texts, an icon and a
 * function for each service. Failures are reported through the onError that is handed on to it.
 */
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import type { MenuEntry } from '../../../../ui'
import { useOrgMode } from '../../../lib/feature-flags'
import type { ProjectRecord } from '../../../lib/projects'
import { selectedProject } from '../../../state/store/projects'
import { listedTasks } from '../../../state/store/tasks'
import { useWaysToFiles } from '../../cloud-files/use-ways-to-files'

interface CloudFileItemsProps {
  readonly taskId: string | undefined
  readonly draftKey: string
  readonly project?: ProjectRecord
  readonly onError: (reason: string) => void
}

/**
 * Stands in for Drive and Notion when no project name is known.
 */
const GENERAL = 'general'

/** Ways to files that lie with other services. Each loads what it needs when it is chosen. */
export function useCloudFileItems(props: CloudFileItemsProps): readonly (MenuEntry | false)[] {
  const { taskId, draftKey, onError } = props
  const t = useTexts('chat')
  const isOrgMode = useOrgMode()
  const own = useStore(selectedProject)
  const task = useStore(listedTasks).find(({ id }) => id === taskId)
  // A new task takes the project from the props before the selected one. An existing task goes by
  // its own projectName, so one that is not in the list gives undefined.
  const project = taskId === undefined ? (props.project ?? own)?.name : task?.projectName
  const wayTo = useWaysToFiles(onError)

  const drive = {
    idle: t('composer.menu.addFromGoogleDrive'),
    busy: t('composer.menu.openingGoogleDrive'),
    failed: t('composer.errors.addGoogleDriveFiles'),
  }
  const notion = {
    idle: t('notionPicker.title'),
    busy: t('notionPicker.opening'),
    failed: t('notionPicker.addFailed'),
  }
  const addFromSharePoint = t('composer.menu.addFromSharePoint')
  const sharePoint = { idle: addFromSharePoint, busy: addFromSharePoint, failed: '' }
  // SharePoint has no such fallback: its row is false in org mode or without a project name.
  return [
    wayTo(drive, 'folder', async () => {
      // Imported inside the callback, so the Drive code is not part of what the menu loads at
      // first.
      const { addDriveFilesToMessage } = await import('../../cloud-files/drive')
      await addDriveFilesToMessage(draftKey, project ?? GENERAL)
    }),
    wayTo(notion, 'doc', async () => {
      const { addNotionPagesToMessage } = await import('../../cloud-files/notion')
      await addNotionPagesToMessage(draftKey, project ?? GENERAL)
    }),
    !isOrgMode &&
      project !== undefined &&
      project !== null &&
      wayTo(sharePoint, 'building', async () => {
        const { startSharePointImport } = await import('../../sharepoint/import')
        await startSharePointImport(project)
      }),
  ]
}
