/*
 * Draws the page of all skills: header, toolbar, notices and the grouped list. The skills come in
 * as a prop, while the search text and the sort order live in a module-level store that SkillsList
 * and Toolbar both read. The list is filtered and sorted first, then Groups splits what is left
 * into sections, with the built-in skills last. Loading and failure depend on two sources, the
 * catalogue and the organisation's sharing settings, and the sharing settings take precedence when
 * both have failed.
 */
import { useMemo } from 'react'
import { brandProductName } from '../../../lib/product-name'
import { useTexts } from '../../../lib/i18n'
import { changerOf, createStore, useStore } from '../../../lib/store'
import { EmptyState, Icon, PixelSprite, type EmptyStateProps } from '../../../ui'
import type { SkillRecord } from '../../api/skills'
import { loadSkillCatalogue, useSkillCatalogue } from '../../state/data/skill-catalogue'
import { LoadFailedNotice } from '../../components/common/LoadStatus'
import { CollectionContainer } from '../../components/collection/CollectionContainer'
import { CollectionHeader } from '../../components/collection/CollectionHeader'
import { CollectionPage } from '../../components/collection/CollectionPage'
import { CollectionSection } from '../../components/collection/CollectionSection'
import {
  CollectionSearch,
  CollectionSort,
  CollectionToolbar,
} from '../../components/collection/CollectionToolbar'
import { LongList } from '../../components/collection/LongList'
import { useOrgMode } from '../../lib/feature-flags'
import type { SkillSection } from '../../lib/sharing/skill-access'
import { skillSectionTitle } from '../../lib/sharing/sharing-texts'
import { loadOrgSharing, orgSharing } from '../../state/data/org-sharing'
import { BuiltInSkills } from './BuiltInSkills'
import { SkillCreateMenu } from './SkillCreateMenu'
import { SkillItem } from './SkillItem'
import { writeSkill } from './skill-actions'
import { findSkills, groupSkills, type SkillSort } from './skill-list'
import { useSkillSharing } from './sharing/skill-sharing'
import { useUnreachableText } from './use-unreachable-text'
import './skills.css'

interface Choices {
  readonly query: string
  readonly sort: SkillSort
}

/** Who comes back finds the list as they left it. */
const choices = createStore<Choices>({ query: '', sort: 'name' })
/**
 * Callers pass just the field that they change, so clearing the search leaves the sort order
 * alone.
 */
const choose = changerOf(choices)

interface SkillsListProps {
  readonly skills: readonly SkillRecord[]
}

export function SkillsList({ skills }: SkillsListProps) {
  const t = useTexts('library')
  const s = useTexts('shell')
  const { catalogueStatus } = useSkillCatalogue()
  const sharing = useStore(orgSharing)
  // The sharing settings only hold the list back in organisation mode. Elsewhere their status is
  // ignored here, even if it is 'loading'.
  const isWaiting = useOrgMode() && sharing.status === 'loading'
  const { query, sort } = useStore(choices)
  // Filtering and sorting run again only when the skills, the search text or the sort order
  // change, not on each render.
  const shown = useMemo(() => findSkills(skills, { query, sort }), [skills, query, sort])
  // This looks at all skills, not at the shown ones, and only while nothing is searched for; a
  // search of mere spaces counts as none. It is also true for an empty list, because every() holds
  // when there is nothing to test.
  const isWithoutOwn = query.trim() === '' && skills.every(({ isBuiltin }) => isBuiltin)
  // A catalogue that loads again while skills are on hand does not bring the skeleton back. With
  // 12 skills and the status 'loading', the list stays; with none, the skeleton shows.
  const isLoading =
    isWaiting || (skills.length === 0 && ['idle', 'loading'].includes(catalogueStatus))
  const failed = (what: string) => s('loadStatus.failed', { what })
  // When the sharing settings failed, the container is told a total of 0 even if skills are on
  // hand, since their grouping by audience could not be relied on.
  const isSharingUnknown = sharing.status === 'failed'
  return (
    <CollectionPage name="skills">
      <CollectionHeader
        title={t('skills.title')}
        subtitle={t('skills.subtitle', { product: brandProductName() })}
        actions={<SkillCreateMenu />}
      />
      {(isLoading || skills.length > 0) && (
        <Toolbar
          total={isLoading ? 0 : skills.length}
          shown={shown.length}
          isWithoutOwn={isWithoutOwn}
        />
      )}
      <UnreachableNotice />
      <CollectionContainer
        skeleton="rows"
        loading={isLoading}
        failure={
          isSharingUnknown || catalogueStatus === 'error'
            ? {
                title: failed(t(isSharingUnknown ? 'skills.sharingSettings' : 'skills.title')),
                // Retrying loads only the source that the title names. If both failed, the sharing
                // settings go first, and the catalogue's own failure is named once they have
                // loaded.
                onRetry: () => void (isSharingUnknown ? loadOrgSharing() : loadSkillCatalogue()),
              }
            : null
        }
        total={isSharingUnknown ? 0 : skills.length}
        shown={shown.length}
        query={query}
        onClear={() => choose({ query: '' })}
        empty={useNoSkills()}
      >
        <Groups shown={shown} isWithoutOwn={isWithoutOwn} />
      </CollectionContainer>
    </CollectionPage>
  )
}

/**
 * While the list is loading, total is passed as 0, which hides the counts but keeps the search and
 * the sort in place.
 */
interface ToolbarProps {
  readonly total: number
  readonly shown: number
  readonly isWithoutOwn: boolean
}

function Toolbar({ total, shown, isWithoutOwn }: ToolbarProps) {
  const t = useTexts('library')
  const { query, sort } = useStore(choices)
  // Trimmed like the test in SkillsList, so that a search of spaces shows the plain count and not
  // "shown of total".
  const isFiltered = query.trim() !== ''
  return (
    <CollectionToolbar
      search={
        <CollectionSearch
          value={query}
          placeholder={t('skills.searchPlaceholder')}
          onChange={(next) => choose({ query: next })}
        />
      }
      sort={
        <CollectionSort
          value={sort}
          options={[
            { id: 'name', label: t('skills.sort.name') },
            { id: 'recent', label: t('skills.sort.recent') },
          ]}
          onChange={(next) => choose({ sort: next })}
        />
      }
      counts={
        total > 0 &&
        // It would stand above the words that there are none.
        !isWithoutOwn &&
        (isFiltered
          ? t('skills.countFiltered', { shown, total })
          : t('skills.count', { count: total }))
      }
    />
  )
}

/**
 * The satisfies clause makes the type check fail when a section is added to SkillSection without
 * an icon here.
 */
const SECTION_ICONS = {
  mine: 'lock',
  shared_with_me: 'person',
  team: 'people',
  org: 'building',
} as const satisfies Readonly<Record<SkillSection, string>>

interface GroupsProps {
  readonly shown: readonly SkillRecord[]
  readonly isWithoutOwn: boolean
}

function Groups({ shown, isWithoutOwn }: GroupsProps) {
  const { capabilities, orgName } = useSkillSharing()
  // Built-in skills come back apart from the groups, so they can be drawn after them. A group may
  // come without a section; it then gets neither a title nor a count.
  const { groups, builtIn } = groupSkills(shown, capabilities.enabled)
  // The label is the key, so it has to be unique within a group for React to keep the items apart.
  const drawItem = (skill: SkillRecord) => <SkillItem key={skill.label} skill={skill} />
  return (
    <>
      {isWithoutOwn && <NoOwnSkills />}
      {groups.map(({ section, skills }) => (
        <CollectionSection
          key={section}
          className="skills"
          title={
            section && (
              <>
                <Icon of={SECTION_ICONS[section]} size={12} />
                {skillSectionTitle(section, orgName)}
              </>
            )
          }
          description={section && `· ${skills.length}`}
        >
          <LongList items={skills}>{drawItem}</LongList>
        </CollectionSection>
      ))}
      {builtIn.length > 0 && <BuiltInSkills skills={builtIn} />}
    </>
  )
}

/**
 * Used both for the container's empty state and for NoOwnSkills, so the two say the same. It calls
 * a hook itself, which is why SkillsList calls it on every render, whether or not the list is
 * empty.
 */
function useNoSkills(): EmptyStateProps {
  const t = useTexts('library')
  return {
    icon: <PixelSprite name="vekko" size={48} />,
    title: t('skills.empty.title'),
    description: t('skills.empty.description', { product: brandProductName() }),
    action: { label: t('skills.empty.action'), onClick: () => writeSkill() },
  }
}

/** Built-in skills are there from the start: somebody who has no others is still told how to begin. */
function NoOwnSkills() {
  return <EmptyState className="skills-none" {...useNoSkills()} />
}

/**
 * Takes no room while useUnreachableText has nothing to say. The list below is drawn either way,
 * as this is a warning and not the container's failure.
 */
function UnreachableNotice() {
  const text = useUnreachableText()
  // Both sources are asked again, and neither waits for the other.
  const retry = () => {
    void loadOrgSharing()
    void loadSkillCatalogue({ afterCurrent: true })
  }
  return (
    text && (
      <div className="skills-notice">
        <LoadFailedNotice message={text} variant="warning" onRetry={retry} />
      </div>
    )
  )
}
