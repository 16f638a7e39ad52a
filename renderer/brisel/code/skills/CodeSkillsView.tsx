/*
 * Draws the page of the skill library and holds what the person has chosen on it: the search text,
 * the origin filter and the skill that is open. The library page comes from a hook, groupSkills
 * cuts it down by text and origin, and the result is drawn as one section per team source,
 * followed by the personal and the built-in skills. Rows and sections change nothing themselves:
 * they call the shared actions, which report back through onChanged and onSaved so that the
 * library is read again.
 */
import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button, Callout, Icon, PixelSprite } from '../../../ui'
import type { SkillLibraryItem } from '../../api/coding/records/skills'
import { CollectionContainer } from '../../components/collection/CollectionContainer'
import { CollectionHeader } from '../../components/collection/CollectionHeader'
import { CollectionPage } from '../../components/collection/CollectionPage'
import { CollectionSection } from '../../components/collection/CollectionSection'
import { CollectionSearch, CollectionToolbar } from '../../components/collection/CollectionToolbar'
import {
  ActiveFilterChips,
  CollectionFilterMenu,
  type FilterDescriptor,
} from '../../components/collection/filters'
import { SkillDetailDialog } from '../composer/palette/SkillDetailDialog'
import { useCodeSkillLibrary } from '../composer/palette/use-skill-library'
import { connectorsReturn, goBack } from '../places/connectors-return'
import { groupSkills, ORIGINS, type Origin } from './skill-groups'
import { SkillRow } from './SkillRow'
import { SourceSection } from './SourceSection'
import { useSkillActions } from './use-skill-actions'
import './code-skills.css'

/** The maker's name, the same in all languages. */
const MAKER = 'Verdile'

/** The skills that coding tasks draw on: of the team, the person's own, and those that come with the app. */
export function CodeSkillsView() {
  const t = useTexts('code')
  const { page, isLoading, error, reload } = useCodeSkillLibrary(null)
  const [query, setQuery] = useState('')
  const [origin, setOrigin] = useState<Origin>('all')
  // Holds the whole item instead of its id, so the dialog needs no lookup in a list that may have
  // been filtered or read again since. Null means that no skill is shown.
  const [opened, setOpened] = useState<SkillLibraryItem | null>(null)
  const back = useStore(connectorsReturn)
  const actions = useSkillActions({
    onChanged: reload,
    // Filter and search are reset before the reload, since a team filter or an old search text
    // would hide the personal skill just saved.
    onSaved: () => {
      setOrigin('personal')
      setQuery('')
      reload()
    },
  })
  const { sources, personal, builtIn } = groupSkills(page, query, origin)
  // Looks at the unfiltered page, so a search without matches doesn't count as an empty library.
  // It also decides where an error goes: above the list when there is something to show, in place
  // of the list when there is nothing.
  const isKnown = page.sources.length + page.items.length > 0
  const drawRow = (item: SkillLibraryItem) => (
    <SkillRow key={item.id} item={item} actions={actions} onOpen={setOpened} />
  )
  // The order here is the order on the page. Titles also serve as React keys, so they have to
  // differ.
  const groups = [
    {
      icon: 'lock',
      title: t('skills.origin.personal'),
      description: t('skills.view.personalDescription'),
      items: personal,
    },
    {
      icon: 'cube',
      title: MAKER,
      description: t('skills.view.builtInDescription'),
      items: builtIn,
    },
  ] as const
  // A group without items gets no section. Sources are not filtered here, because groupSkills has
  // already decided which empty ones stay.
  const own = groups.filter(({ items }) => items.length > 0)
  // The extra 1 in total tells a search without matches from a library without skills. With the
  // text "abc" and no match, total is 1 and shown is 0; with no text and nothing to show, both are
  // 0.
  return (
    <CollectionPage name="code-skills">
      <CollectionHeader
        title={t('skills.view.title')}
        subtitle={t('skills.view.subtitle')}
        onBack={back ? goBack : undefined}
        backLabel={t('projectConnections.backToSettings')}
        actions={
          <>
            <Button onClick={() => void actions.addSource()}>
              <Icon of="link" size={14} />
              {t('skills.addSource.title')}
            </Button>
            <Button variant="primary" onClick={() => void actions.edit(null)}>
              <Icon of="plus" size={14} />
              {t('skills.view.addPersonal')}
            </Button>
          </>
        }
      />
      <Toolbar query={query} onQuery={setQuery} origin={origin} onOrigin={setOrigin} />
      {error && isKnown && <Callout variant="danger">{error}</Callout>}
      <CollectionContainer
        loading={isLoading}
        failure={error && !isKnown ? { title: error, onRetry: reload } : null}
        skeleton="rows"
        skeletonCount={4}
        total={sources.length + own.length + (isKnown && query.trim() ? 1 : 0)}
        shown={sources.length + own.length}
        query={query}
        noMatchTitle={t('skills.view.noMatch')}
        onClear={() => setQuery('')}
        empty={emptyState(origin, t, () => void actions.edit(null))}
      >
        {sources.map(({ source, items }) => (
          <SourceSection key={source.id} source={source} actions={actions}>
            {items.map(drawRow)}
          </SourceSection>
        ))}
        {own.map(({ icon, title, description, items }) => (
          <CollectionSection
            key={title}
            className="has-columns code-skills"
            title={
              <>
                <Icon of={icon} size={14} />
                {title}
              </>
            }
            description={description}
            meta={items.length}
          >
            {items.map(drawRow)}
          </CollectionSection>
        ))}
      </CollectionContainer>
      <SkillDetailDialog item={opened} onClose={() => setOpened(null)} />
    </CollectionPage>
  )
}

/**
 * Picks the words for a list with nothing in it by the origin filter. Only the last case offers a
 * button, as a personal skill is what can be written from here.
 */
function emptyState(
  origin: Origin,
  t: ReturnType<typeof useTexts<'code'>>,
  onAdd: () => void,
): React.ComponentProps<typeof CollectionContainer>['empty'] {
  const icon = <PixelSprite name="vekko" size={48} />
  if (origin === 'built_in') return { icon, title: t('skills.view.emptyView') }
  if (origin === 'team') {
    return {
      icon,
      title: t('skills.view.emptyTeam.title'),
      description: t('skills.view.emptyTeam.description'),
    }
  }
  // Reached for 'personal' and for 'all' alike.
  return {
    icon,
    title: t('skills.view.emptyPersonal.title'),
    description: t('skills.view.emptyPersonal.description'),
    action: { label: t('skills.view.emptyPersonal.action'), onClick: onAdd },
  }
}

interface ToolbarProps {
  readonly query: string
  readonly onQuery: (query: string) => void
  readonly origin: Origin
  readonly onOrigin: (origin: Origin) => void
}

function Toolbar({ query, onQuery, origin, onOrigin }: ToolbarProps) {
  const t = useTexts('code')
  // The maker's name bypasses the translations; the other origins build their key, so 'team' reads
  // skills.origin.team.
  const labelOf = (one: Origin) => (one === 'built_in' ? MAKER : t(`skills.origin.${one}`))
  const filters: readonly FilterDescriptor[] = [
    {
      id: 'origin',
      label: t('skills.view.sourceFilter'),
      value: origin,
      allValue: 'all',
      options: ORIGINS.map((one) => ({ value: one, label: labelOf(one) })),
      // The menu hands back a plain value. Finding it in ORIGINS narrows it to an Origin, and a
      // value that isn't listed falls back to 'all'.
      onChange: (value) => onOrigin(ORIGINS.find((one) => one === value) ?? 'all'),
    },
  ]
  return (
    <CollectionToolbar
      search={
        <CollectionSearch
          value={query}
          placeholder={t('skills.view.searchPlaceholder')}
          hasShortcut={false}
          onChange={onQuery}
        />
      }
      filter={<CollectionFilterMenu filters={filters} />}
      chips={<ActiveFilterChips filters={filters} onClear={() => onOrigin('all')} />}
    />
  )
}
