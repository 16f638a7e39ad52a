/*
 * Builds the array of menu entries for one project from its record, its capabilities, its pin and
 * the platform. Entries that have no place here become false in the array, while renaming or
 * deleting without permission stays visible but disabled, with texts that say why. The two refusal
 * helpers supply those extra fields, which are spread last over their entries. Nothing subscribes
 * to a store, so the result is a snapshot of the moment of the call.
 */
import { sharedTranslator } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { Icon, type MenuEntry } from '../../../ui'
import { revealProjectInFinder } from '../../api/artifacts'
import { isGeneralProject, type ProjectRecord } from '../../lib/projects'
import { revealLabel } from '../../lib/reveal-label'
import { hasCapability } from '../../lib/shared-items'
import { requestDeleteProject } from '../../state/actions/projects'
import { pinKey, pinnedProjects, togglePinnedProject } from '../../state/data/pinned-projects'
import { openProject } from '../../state/navigation'

interface ProjectMenuOptions {
  readonly onRename: () => void
  /** On the project's own page nobody opens or pins it. */
  readonly isOnItsPage?: boolean
}

/** What can be done with a project, read when the menu opens. */
export function projectMenu(
  project: ProjectRecord,
  { onRename, isOnItsPage = false }: ProjectMenuOptions,
): readonly MenuEntry[] {
  const t = sharedTranslator('projects')
  // Read once with get(), so a pin changed later shows only when projectMenu is called again.
  const isPinned = pinnedProjects.get().has(pinKey(project))
  return [
    !isOnItsPage && {
      label: t('projectsView.menu.open'),
      icon: <Icon of="openFolder" size={14} />,
      onClick: () => openProject(project),
    },
    !isOnItsPage && {
      label: t(isPinned ? 'projectsView.menu.unpin' : 'projectsView.menu.pin'),
      icon: <Icon of={isPinned ? 'pinOff' : 'pin'} size={14} />,
      onClick: () => togglePinnedProject(project),
    },
    !isGeneralProject(project.name) && {
      label: t('projectsView.menu.rename'),
      icon: <Icon of="edit" size={14} />,
      onClick: onRename,
      ...refusedRename(project),
    },
    host.isDesktop &&
      Boolean(project.path) && {
        label: revealLabel(),
        icon: <Icon of="folder" size={14} />,
        onClick: () => void revealProjectInFinder(project.path),
      },
    { divider: true },
    {
      label: t('projectsView.menu.delete'),
      icon: <Icon of="trash" size={14} />,
      danger: true,
      onClick: () => void requestDeleteProject(project),
      ...refusedDeletion(project),
    },
  ]
}

type Refusal = Pick<Exclude<MenuEntry, false | null | undefined>, 'disabled' | 'hint' | 'title'>

function refusedRename(project: ProjectRecord): Refusal {
  // An empty object adds nothing when spread, so the entry stays enabled.
  if (hasCapability(project, 'canRename')) return {}
  const t = sharedTranslator('projects')
  // Only a literal true selects the texts about a chosen folder. A missing capabilities object or
  // any other value falls through to the texts about permission.
  return project.capabilities?.['directoryIsExternal'] === true
    ? {
        disabled: true,
        hint: t('projectsView.menu.chosenFolderHint'),
        title: t('projectsView.menu.chosenFolderRenameTitle'),
      }
    : {
        disabled: true,
        hint: t('projectsView.menu.adminOrCreatorHint'),
        title: t('projectsView.noRenamePermission'),
      }
}

function refusedDeletion(project: ProjectRecord): Refusal {
  const t = sharedTranslator('projects')
  // Checked before the capability, so the general project is refused even where canDelete is
  // granted.
  if (isGeneralProject(project.name)) {
    return { disabled: true, title: t('projectsView.menu.generalUndeletable') }
  }
  if (hasCapability(project, 'canDelete')) return {}
  return {
    disabled: true,
    hint: t('projectsView.menu.adminOrCreatorHint'),
    title: t('projectsView.menu.noDeletePermission'),
  }
}
