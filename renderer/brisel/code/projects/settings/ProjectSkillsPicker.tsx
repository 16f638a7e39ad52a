/*
 * Shows a collapsible row that sums up the skills a project uses and opens to a searchable list
 * for changing them. ProjectSkillsPicker splits the items into team skills, which can be ticked,
 * and enabled built-in ones, which are shown without a checkbox, and hands both lists to
 * SkillChoices. The selection belongs to the caller: a tick goes through toggleSkillPath to
 * onChange, and shows once the new selection comes back as a prop. The search text is local to
 * SkillChoices, so it narrows the list but leaves the counts in the row alone.
 */
import { Collapsible } from '@base-ui/react/collapsible'
import { useRef, useState } from 'react'
import { formatList, useTexts } from '../../../../lib/i18n'
import { Button, Callout, Checkbox, Icon, Input } from '../../../../ui'
import type { SkillLibraryItem } from '../../../api/coding/records/skills'
import { supersedesText } from '../../../lib/code-tasks/session'
import { matchesSearch } from '../../../lib/matches-search'
import { toggleSkillPath, type SkillSelection } from './skill-selection'
import './project-settings.css'

interface ProjectSkillsPickerProps {
  readonly items: readonly SkillLibraryItem[]
  /**
   * One entry for each source, holding the paths enabled in it.
   */
  readonly selected: SkillSelection
  readonly loading: boolean
  /**
   * An empty string means that there is no error.
   */
  readonly error: string
  readonly onChange: (selected: SkillSelection) => void
  /**
   * Without it, the empty list shows its text but no button.
   */
  readonly onOpenSkills?: () => void
}

/**
 * How many names the closed row spells out before it falls back to a number.
 */
const MOST_NAMES = 2

/**
 * Source and path must both match, since two sources may hold a skill at the same path.
 */
const isChosenIn = (selected: SkillSelection, { source_id, path }: SkillLibraryItem): boolean =>
  selected.some((source) => source.source_id === source_id && source.enabled_paths.includes(path))

/** Which of the team's skills every task of a project receives, beside those that all do. */
export function ProjectSkillsPicker(props: ProjectSkillsPickerProps) {
  const { items, selected, loading } = props
  const t = useTexts('code')
  const row = useRef<HTMLButtonElement>(null)
  // A selection is keyed by source, so a team skill without a source id could not be stored and is
  // left out.
  const team = items.filter((item) => item.origin === 'team' && item.source_id)
  const maintained = items.filter((item) => item.origin === 'built_in' && item.enabled)
  // Counts the selected paths, including those that no listed item matches. It can therefore
  // exceed the number of names, or be above zero while there are no names at all.
  const count = selected.reduce((sum, { enabled_paths: paths }) => sum + paths.length, 0)
  const names = team.filter((item) => isChosenIn(selected, item)).map(({ name }) => name)
  // Zero or negative with up to two names, so the summary checks it before adding a suffix. Five
  // names give two names and "+3".
  const more = names.length - MOST_NAMES

  const heading = () => {
    if (count > 0) return t('projectSkills.heading.added', { count })
    if (team.length > 0 || maintained.length === 0) return t('projectSkills.heading.choose')
    return t('projectSkills.heading.included', { count: maintained.length })
  }
  // Goes from the most to the least specific: names, then the bare count when no selected path has
  // a listed item, then what could be chosen.
  const summary = () => {
    if (loading) return t('projectSkills.loadingEngineering')
    if (names.length > 0) {
      return formatList(names.slice(0, MOST_NAMES)) + (more > 0 ? ` +${more}` : '')
    }
    if (count > 0) return t('projectSkills.summary.selected', { count })
    // An empty list gives false here, which the filter drops. With both dropped, the join yields
    // an empty string and the last text takes over.
    const offers = [
      team.length > 0 && t('projectSkills.summary.available', { count: team.length }),
      maintained.length > 0 && t('projectSkills.summary.included', { count: maintained.length }),
    ]
    return offers.filter(Boolean).join(' · ') || t('projectSkills.summary.none')
  }
  const footer = [
    count > 0 && t('projectSkills.footer.selected', { count }),
    maintained.length > 0 && t('projectSkills.footer.maintained', { count: maintained.length }),
  ]
  return (
    <Collapsible.Root
      className="project-skills"
      onOpenChange={(isOpen) => {
        if (!isOpen) return
        // The opened panel is not laid out yet when this handler runs, so scrolling waits for the
        // next frame. Outside a fieldset nothing scrolls.
        requestAnimationFrame(() => row.current?.closest('fieldset')?.scrollIntoView())
      }}
    >
      <Collapsible.Trigger className="setup-row" ref={row}>
        <Icon of="cube" />
        <b className="cut">{heading()}</b>
        <span />
        <Icon of="chevRight" size={12} />
        <span className="setup-row-second cut">{summary()}</span>
      </Collapsible.Trigger>
      <Collapsible.Panel className="collapsible-panel">
        <SkillChoices {...props} team={team} maintained={maintained} />
        <p className="setup-note">
          {footer.filter(Boolean).join(' · ') || t('projectSkills.footer.default')}
        </p>
      </Collapsible.Panel>
    </Collapsible.Root>
  )
}

interface SkillChoicesProps extends ProjectSkillsPickerProps {
  readonly team: readonly SkillLibraryItem[]
  readonly maintained: readonly SkillLibraryItem[]
}

function SkillChoices(props: SkillChoicesProps) {
  const { team, maintained, selected, loading, error, onChange, onOpenSkills } = props
  const t = useTexts('code')
  const [query, setQuery] = useState('')
  const isSearched = query.trim() !== ''
  // Searches the four fields as one text. A missing field joins as an empty string rather than as
  // "undefined".
  const matches = ({ name, description, source_name, path }: SkillLibraryItem) =>
    matchesSearch(query, [name, description, source_name, path].join(' '))
  const found = team.filter(matches)
  // A set keeps the order of insertion, so the sections follow the first matching skill of each
  // source, and a source without a match gets no section.
  const sources = new Set(found.map((item) => item.source_id ?? ''))
  const included = maintained.filter(matches)
  // Looks at the lists before the search. Otherwise a query without matches would remove the very
  // field needed to clear it.
  const hasSome = team.length + maintained.length > 0
  // Loading hides an error, and an error hides the list, even where items are present.
  const body = () => {
    if (loading) return <p className="setup-note">{t('projectSkills.loading')}</p>
    if (error) return <Callout variant="danger">{error}</Callout>
    // Reached by a search without matches as well as by a project with nothing to offer. The
    // button to the skills appears only in the second case.
    if (sources.size === 0 && included.length === 0) {
      return (
        <div className="setup-empty">
          <p>{t(isSearched ? 'skills.view.noMatch' : 'projectSkills.empty')}</p>
          {!isSearched && onOpenSkills && (
            <Button size="sm" onClick={onOpenSkills}>
              {t('projectSkills.openSkills')}
            </Button>
          )}
        </div>
      )
    }
    return (
      <>
        {[...sources].map((id) => (
          <section key={id}>
            <h3>{found.find((item) => item.source_id === id)?.source_name}</h3>
            <ul className="setup-choices">
              {found
                .filter((item) => item.source_id === id)
                .map((item) => (
                  <li key={item.id}>
                    <Checkbox
                      aria-label={item.name}
                      checked={isChosenIn(selected, item)}
                      onCheckedChange={(isOn) =>
                        onChange(toggleSkillPath(selected, id, item.path, isOn))
                      }
                    />
                    <SkillWords item={item} />
                  </li>
                ))}
            </ul>
          </section>
        ))}
        {included.length > 0 && (
          <section>
            <h3>{t('projectSkills.maintained')}</h3>
            <ul className="setup-choices">
              {included.map((item) => (
                <li key={item.id}>
                  <Icon of="cube" size={14} />
                  <SkillWords item={item} />
                  <span className="setup-choice-note">{t('projectSkills.included')}</span>
                </li>
              ))}
            </ul>
          </section>
        )}
      </>
    )
  }
  return (
    <>
      {hasSome && (
        <Input
          size="sm"
          leading={<Icon of="search" size={14} />}
          spellCheck={false}
          placeholder={t('projectSkills.search')}
          aria-label={t('projectSkills.search')}
          value={query}
          onChange={setQuery}
        />
      )}
      {body()}
    </>
  )
}

function SkillWords({ item }: { readonly item: SkillLibraryItem }) {
  // A skill without a description shows its path instead. The same text is the tooltip, as the
  // visible line may be cut.
  const second = [item.description || item.path, supersedesText(item)].filter(Boolean).join(' · ')
  return (
    <span className="cut grow">
      <b>{item.name}</b>
      <small title={second}>{second}</small>
    </span>
  )
}
