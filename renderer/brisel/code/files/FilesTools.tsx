/*
 * Draws the bar above the files: a menu to switch between the task's folders and a search field.
 * It holds no state of its own; the chosen folder and the query come in as props, and changes go
 * out through `onChoose` and `onQuery`.
 */
import { useTexts } from '../../../lib/i18n'
import { Button, Icon, Input, Menu } from '../../../ui'
import type { WorkspaceResource } from '../../api/coding/operations/files'
import './files.css'

interface FilesToolsProps {
  readonly resources: readonly WorkspaceResource[]
  readonly current: WorkspaceResource
  readonly onChoose: (resourceId: string) => void
  readonly query: string
  readonly onQuery: (query: string) => void
}

/** Which folder of the task, and what to look for in it. */
export function FilesTools({ resources, current, onChoose, query, onQuery }: FilesToolsProps) {
  const t = useTexts('code')
  return (
    <div className="files-tools">
      <Menu
        ariaLabel={t('filesPanel.folderMenuAriaLabel')}
        trigger={
          <Button
            variant="subtle"
            size="sm"
            aria-label={t('filesPanel.resourceAriaLabel', { name: current.name })}
            title={current.name}
          >
            <Icon of="folder" size={14} />
            <span className="cut">{current.name}</span>
            {resources.length > 1 && <Icon of="chevDown" size={12} />}
          </Button>
        }
        items={resources.map(({ id, name }) => ({
          id,
          label: name,
          hint: id === current.id && <Icon of="check" size={14} />,
          role: 'menuitemradio',
          aria: { 'aria-checked': id === current.id },
          // Also runs for the folder that is already checked, so `onChoose` has to cope with the
          // current id.
          onClick: () => onChoose(id),
        }))}
      />
      <Input
        value={query}
        onChange={onQuery}
        leading={<Icon of="search" size={14} />}
        placeholder={t('filesPanel.searchPlaceholder')}
        aria-label={t('filesPanel.searchPlaceholder')}
        onKeyDown={(event) => {
          // The first Escape is for the words, the next one for the panel.
          if (event.key !== 'Escape' || query === '') return
          // Reached only while there is a query to clear. With an empty field the handler has
          // returned by now, and Escape goes on with its default not prevented.
          event.preventDefault()
          onQuery('')
        }}
      />
    </div>
  )
}
