/*
 * Offers the projects, the choice of none and the making of a new one in a single combobox. Its
 * items are told apart by strings alone, so two reserved values mean no project and new project.
 * They are translated back before anything reaches the parent, which sees a project id, null or a
 * call of onCreateProject. The parent also holds the chosen value; nothing is kept here.
 */
import { useTexts } from '../../../../lib/i18n'
import { Combobox, type ComboboxItem, Icon } from '../../../../ui'
import type { CodeProject } from '../../../api/coding/records/projects'
import '../new-task.css'

/**
 * Both reserved values share one space with the project ids, so no project may have either as its
 * id.
 */
const NO_PROJECT = '__no_code_project__'
const NEW_PROJECT = '__new_code_project__'

interface CodeProjectPickerProps {
  readonly projects: readonly CodeProject[]
  /** Null for a task without a project. */
  readonly value: string | null
  readonly disabled: boolean
  readonly onValueChange: (projectId: string | null) => void
  /** Missing where projects cannot be made. */
  readonly onCreateProject?: () => void
}

export function CodeProjectPicker(props: CodeProjectPickerProps) {
  const { projects, value, disabled, onValueChange, onCreateProject } = props
  const t = useTexts('code')
  const none: ComboboxItem = {
    value: NO_PROJECT,
    label: t('projectPicker.noProject'),
    tag: t('projectPicker.localFolder'),
    icon: <Icon of="openFolder" size={14} />,
  }
  const rows = projects.map(({ id, name, resources }) => ({
    value: id,
    label: name,
    tag: t('projectPicker.resourceCount', { count: resources.length }),
    icon: <Icon of="folder" size={14} />,
  }))
  const create: ComboboxItem = {
    value: NEW_PROJECT,
    label: t('projectPicker.newProject'),
    icon: <Icon of="plus" size={14} />,
  }
  // Null, or an id that is not among the projects, shows as no project. The fallback is the very
  // object none, which lets renderValue compare by identity and leave out the tag.
  const chosen = rows.find((row) => row.value === value) ?? none
  return (
    <Combobox
      variant="quiet"
      className="code-project-picker"
      ariaLabel={t('projectPicker.ariaLabel')}
      menuLabel={t('projectPicker.menuLabel')}
      searchPlaceholder={t('projectPicker.search')}
      searchAriaLabel={t('projectPicker.search')}
      emptyText={t('projectPicker.noResults')}
      disabled={disabled}
      value={chosen.value}
      leading={chosen.icon}
      renderValue={() => (
        <>
          {chosen.label}
          {chosen !== none && <small>{chosen.tag}</small>}
        </>
      )}
      groups={[
        { key: 'none', items: [none] },
        ...(rows.length > 0
          ? [{ key: 'projects', name: t('projectPicker.projects'), items: rows }]
          : []),
        ...(onCreateProject ? [{ key: 'new', items: [create] }] : []),
      ]}
      onValueChange={(next) => {
        // Asking for a new project leaves the current choice alone. An empty value is ignored; the
        // row for no project gives null, and a row with the id 'ferry' gives 'ferry'.
        if (next === NEW_PROJECT) onCreateProject?.()
        else if (next !== '') onValueChange(next === NO_PROJECT ? null : next)
      }}
    />
  )
}
