/*
 * Draws one skill as a list item whose controls depend on its origin. Activating the row hands the
 * item to onOpen, while changes go through the actions passed down from the page. A team skill
 * gets a button for choosing its projects, the others just say whether they are available. The
 * menu to edit and delete exists for personal skills alone.
 */
import { useTexts } from '../../../lib/i18n'
import { Button, Icon } from '../../../ui'
import type { SkillLibraryItem } from '../../api/coding/records/skills'
import { ItemActions, ListItem } from '../../components/collection/items'
import { MoreActionsMenu } from '../../components/collection/MoreActionsMenu'
import { skillKindLabel } from '../composer/palette/palette-items'
import type { SkillActions } from './use-skill-actions'
import './code-skills.css'

interface SkillRowProps {
  readonly item: SkillLibraryItem
  readonly actions: SkillActions
  readonly onOpen: (item: SkillLibraryItem) => void
}

export function SkillRow({ item, actions, onOpen }: SkillRowProps) {
  const t = useTexts('code')
  const { name, origin, kind } = item
  // Used for team skills alone: with 2 projects the button shows the count, with 0 it shows the
  // invitation to choose some.
  const count = item.enabled_project_ids.length
  // An empty description gives way to the path, so the second line still tells skills of the same
  // name apart.
  return (
    <ListItem
      leading={<Icon of={kind === 'skill' ? 'cube' : 'code'} />}
      title={name}
      description={item.description || item.path}
      onActivate={() => onOpen(item)}
      activateLabel={t('skills.view.viewItem', { name })}
      meta={
        <>
          <span className="code-skill-kind">{skillKindLabel(kind)}</span>
          {origin === 'team' ? (
            <ItemActions className="code-skill-use">
              <Button variant="subtle" size="xs" onClick={() => void actions.chooseProjects(item)}>
                {count > 0 ? t('skills.view.projectCount', { count }) : t('skills.projects.title')}
              </Button>
            </ItemActions>
          ) : (
            <span className="code-skill-use">
              {t(item.enabled ? 'skills.view.available' : 'skills.view.disabled')}
            </span>
          )}
        </>
      }
      actions={
        origin === 'personal' && (
          <MoreActionsMenu
            label={t('skills.view.moreActions', { name })}
            align="end"
            items={() => [
              {
                label: t('skills.view.edit'),
                icon: <Icon of="edit" size={14} />,
                // Editing goes by the path, and the page passes null in its place to start a new
                // skill. Removing takes the whole item.
                onClick: () => void actions.edit(item.path),
              },
              { divider: true },
              {
                label: t('skills.view.delete'),
                icon: <Icon of="trash" size={14} />,
                danger: true,
                onClick: () => void actions.remove(item),
              },
            ]}
          />
        )
      }
    />
  )
}
