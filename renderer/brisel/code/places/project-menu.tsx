/*
 * Builds the entries of a project's menu, settings first and deletion behind a divider, and leaves
 * what they do to the callbacks, so that each list can reuse it with its own steps.
 */
import type { Translate } from '../../../lib/i18n'
import { Icon, type MenuEntry } from '../../../ui'

interface ProjectSteps {
  readonly onEdit: () => void
  readonly onDelete: () => void
}

/** What can be done with a project, wherever it is listed. */
export const projectMenu = (
  t: Translate<'code'>,
  { onEdit, onDelete }: ProjectSteps,
): readonly MenuEntry[] => [
  {
    label: t('projectActions.settings'),
    icon: <Icon of="settings" size={14} />,
    onClick: onEdit,
  },
  { divider: true },
  {
    label: t('projectActions.delete'),
    icon: <Icon of="trash" size={14} />,
    danger: true,
    onClick: onDelete,
  },
]
