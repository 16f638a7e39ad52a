/*
 * Draws the section of one team source: its name, branch and revision in the title, its state
 * beside them, and its skills below. The title, the state button and the first menu entry all lead
 * to the same details through one handler. The rows come ready-made from the page, which has
 * already filtered them; this section only steps in with a note when there are none.
 */
import type { ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Button, Icon } from '../../../ui'
import type { SkillSource } from '../../api/coding/records/skills'
import { CollectionSection } from '../../components/collection/CollectionSection'
import { ListItemNote } from '../../components/collection/items'
import { MoreActionsMenu } from '../../components/collection/MoreActionsMenu'
import { useRevision } from './sources/revision'
import type { SkillActions } from './use-skill-actions'
import './code-skills.css'

/**
 * The children must be an array, since their length is read. The page meets this by passing the
 * result of a single map as the only child.
 */
interface SourceSectionProps {
  readonly source: SkillSource
  readonly actions: SkillActions
  /** Its skills, as far as there are any. */
  readonly children: readonly ReactNode[]
}

/** The skills of one repository, with how it stands. */
export function SourceSection({ source, actions, children }: SourceSectionProps) {
  const t = useTexts('code')
  const revision = useRevision()
  // An error outranks an update: with both set, the button says that the source needs attention
  // and not that there is something newer. Either one also hides the item count.
  const { name, branch, error, update_available: hasUpdate } = source
  // Any number above 0 disables removal and gives the count as the reason, so a source has to be
  // released by its projects first.
  const projects = source.enabled_project_count
  const show = () => actions.showSource(source)
  // The count comes from the source and not from the rows, so a search that leaves 2 of 10 skills
  // still shows 10.
  return (
    <CollectionSection
      className="has-columns code-skills"
      title={
        <>
          <Icon of="link" size={14} />
          <button type="button" className="code-skill-source" onClick={show}>
            <span className="cut">{name || t('skills.source.fallbackTitle')}</span>
            <code>{[branch, revision(source.current_revision)].join(' · ')}</code>
          </button>
        </>
      }
      meta={!error && !hasUpdate && t('skills.view.itemCount', { count: source.item_count })}
      actions={
        <span className="code-skill-source-tools">
          {(error || hasUpdate) && (
            <Button
              variant="tinted"
              size="xs"
              className={error ? 'needs-attention' : undefined}
              onClick={show}
            >
              {t(error ? 'skills.view.needsAttention' : 'skills.updateAvailable')}
            </Button>
          )}
          <MoreActionsMenu
            label={t('skills.view.moreActions', { name })}
            align="end"
            items={() => [
              {
                label: t('skills.view.sourceDetails'),
                icon: <Icon of="info" size={14} />,
                onClick: show,
              },
              { divider: true },
              {
                label: t('skills.source.remove'),
                icon: <Icon of="trash" size={14} />,
                danger: true,
                disabled: projects > 0,
                hint: projects > 0 ? t('skills.usedBy', { count: projects }) : undefined,
                onClick: () => void actions.removeSource(source),
              },
            ]}
          />
        </span>
      }
    >
      {children.length > 0 ? (
        children
      ) : (
        <ListItemNote>
          {t(error ? 'skills.view.sourceUnavailable' : 'skills.view.noSharedItems')}
        </ListItemNote>
      )}
    </CollectionSection>
  )
}
