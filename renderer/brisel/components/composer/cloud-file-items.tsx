/*
 * Makes the menu rows for files from Google Drive, Notion and SharePoint, and runs the one that is
 * chosen. The entry helper turns texts, an icon and an add function into a row, and the rows share
 * the opening state, so one import at a time can be started from them. Errors go to the parent
 * through onError.
 */
import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { useStore } from '../../../lib/store'
import { Icon, type IconName, type MenuEntry } from '../../../ui'
import { useOrgMode } from '../../lib/feature-flags'
import type { ProjectRecord } from '../../lib/projects'
import { selectedProject } from '../../state/store/projects'
import { listedTasks } from '../../state/store/tasks'

interface CloudFileItemsProps {
  readonly taskId: string | undefined
  readonly draftKey: string
  readonly project?: ProjectRecord
  readonly onError: (reason: string) => void
}

const GENERAL = 'general'

/** Ways to files that lie with other services. Each loads what it needs when it is chosen. */
export function useCloudFileItems(props: CloudFileItemsProps): readonly (MenuEntry | false)[] {
  const { taskId, draftKey, onError } = props
  const t = useTexts('chat')
  const isOrgMode = useOrgMode()
  const own = useStore(selectedProject)
  const task = useStore(listedTasks).find(({ id }) => id === taskId)
  // With taskId undefined the props' project comes before the selected one; otherwise only the
  // listed task's projectName counts.
  const project = taskId === undefined ? (props.project ?? own)?.name : task?.projectName
  // Holds the idle text of the row that is running, or null. That text serves as the row's
  // identity, so no two rows may share it.
  const [opening, setOpening] = useState<string | null>(null)

  // Takes its arguments in two steps, so that the texts and icon stand apart from the work.
  const entry =
    (texts: readonly [idle: string, busy: string, failed: string], icon: IconName) =>
    (add: () => Promise<void>): MenuEntry => {
      const [idle, busy, failed] = texts
      const run = async () => {
        setOpening(idle)
        // An empty reason clears the message of an earlier failure before the new attempt.
        onError('')
        try {
          await add()
        } catch (error) {
          // The error's own message comes first; the row's failed text is used when there is none.
          onError(messageOf(error) || failed)
        } finally {
          // In finally, because a row that failed would otherwise leave all of them disabled.
          setOpening(null)
        }
      }
      // While Drive opens, its row alone shows the busy text, but the others are disabled too.
      return {
        label: opening === idle ? busy : idle,
        icon: <Icon of={icon} size={14} />,
        disabled: opening !== null,
        // The promise can be dropped, as run has already caught what add throws.
        onClick: () => void run(),
      }
    }

  const addFromSharePoint = t('composer.menu.addFromSharePoint')
  return [
    entry(
      [
        t('composer.menu.addFromGoogleDrive'),
        t('composer.menu.openingGoogleDrive'),
        t('composer.errors.addGoogleDriveFiles'),
      ],
      'folder',
    )(async () => {
      const { addDriveFilesToMessage } = await import('../cloud-files/drive')
      await addDriveFilesToMessage(draftKey, project ?? GENERAL)
    }),
    entry(
      [t('notionPicker.title'), 'Opening Notion…', 'Could not add Notion pages.'],
      'doc',
    )(async () => {
      const { addNotionPagesToMessage } = await import('../cloud-files/notion')
      await addNotionPagesToMessage(draftKey, project ?? GENERAL)
    }),
    !isOrgMode &&
      project !== undefined &&
      project !== null &&
      entry(
        [addFromSharePoint, addFromSharePoint, ''],
        'building',
      )(async () => {
        // By now project is known to be a name, so GENERAL is not needed as it is for the other
        // two.
        const { startSharePointImport } = await import('../sharepoint/import')
        await startSharePointImport(project)
      }),
  ]
}
