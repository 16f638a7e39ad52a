/*
 * Offers a menu with two independent choices, how the sidebar groups its tasks and by what it
 * sorts them. It stores nothing: the checks are read from the navigation it is given, and a click
 * reports the one field that changes. The owner has to merge that field into its preference and
 * pass the result back for the check to move.
 */
import { useTexts } from '../../../lib/i18n'
import { Icon, IconButton, Menu, type MenuEntry } from '../../../ui'
import type { CodeTaskNavigation } from '../../lib/code-tasks/list'

interface OrganizeMenuProps {
  readonly navigation: CodeTaskNavigation
  /**
   * Gets one field at a time, so the receiver must keep the other.
   */
  readonly onChange: (fields: Partial<CodeTaskNavigation>) => void
}

/** How the sidebar orders its coding tasks. */
export function OrganizeMenu({ navigation, onChange }: OrganizeMenuProps) {
  const t = useTexts('code')
  const { organization, sortOrder } = navigation
  // Makes one radio entry, with the check for the eye and aria-checked for screen readers. Grouped
  // by project and sorted by update, two entries are checked, one under each heading. The
  // satisfies clause checks the shape yet keeps the literal role type.
  const choice = (label: string, isChosen: boolean, fields: Partial<CodeTaskNavigation>) =>
    ({
      label,
      hint: isChosen && <Icon of="check" size={12} />,
      role: 'menuitemradio',
      aria: { 'aria-checked': isChosen },
      onClick: () => onChange(fields),
    }) satisfies MenuEntry
  return (
    <Menu
      width={190}
      ariaLabel={t('sidebarSessions.organizeAriaLabel')}
      tooltip={t('sidebarSessions.organize')}
      trigger={
        <IconButton
          of="filter"
          size="xs"
          tooltip={null}
          label={t('sidebarSessions.organizeAriaLabel')}
        />
      }
      items={[
        { heading: t('sidebarSessions.organize') },
        choice(t('sidebarSessions.projects'), organization === 'project', {
          organization: 'project',
        }),
        choice(t('sidebarSessions.taskList'), organization === 'list', { organization: 'list' }),
        { separator: true },
        { heading: t('sidebarSessions.sort') },
        choice(t('sidebarSessions.priority'), sortOrder === 'priority', { sortOrder: 'priority' }),
        choice(t('sidebarSessions.lastUpdated'), sortOrder === 'updated', { sortOrder: 'updated' }),
      ]}
    />
  )
}
