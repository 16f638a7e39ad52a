/*
 * Fills the sidebar of the chat workspace: a button for a new task, the links to the screens in
 * two groups, the task lists and the onboarding parts. The caller passes the entries, and whether
 * an entry has a group decides which of the two Sections draws it. Sections reads the current
 * route, the settings and the counters from shared stores, and a click on a row goes back through
 * navigateTo. The button of the artifacts row travels the other way, up into ChatNavigation, so
 * that the tip can be anchored to it.
 */
import { useState, type Ref } from 'react'
import type { PlainTextKey } from '../../../../lib/i18n'
import { useTexts } from '../../../../lib/i18n'
import { createPart } from '../../../../lib/part'
import { useSelected, useStore } from '../../../../lib/store'
import { Icon, Kbd, type IconName } from '../../../../ui'
import { useArtifactCount } from '../../../state/data/artifacts'
import { useConnectors } from '../../../state/data/connections'
import { schedules } from '../../../state/data/schedules'
import { settings } from '../../../state/data/settings'
import { navigateTo, showNewTask } from '../../../state/navigation'
import { isArtifactTipOpen } from '../../../state/onboarding'
import { projects } from '../../../state/store/projects'
import { selection, type AppRouteName } from '../../../state/store/selection'
import { OnboardingChecklist } from '../../checklist/OnboardingChecklist'
import { shortcutLabel } from '../shortcut-label'
import { NavRow } from './NavRow'
import { TaskSections } from './TaskSections'
import './sidebar.css'

const FirstArtifactTip = createPart(
  async () => (await import('../../checklist/FirstArtifactTip')).FirstArtifactTip,
)

/** A screen that the sidebar leads to. */
export interface SidebarEntry {
  readonly label: PlainTextKey<'shell'>
  readonly icon: IconName
  /** What the agent knows and can do stands apart. */
  readonly group?: 'agent'
}

interface NavEntry extends SidebarEntry {
  readonly route: AppRouteName
}

interface ChatNavigationProps {
  readonly entries: readonly NavEntry[]
  /** The sidebar is out of sight. */
  readonly isHidden?: boolean
}

/** The sidebar of the chat workspace: its screens and its tasks. */
export function ChatNavigation({ entries, isHidden = false }: ChatNavigationProps) {
  const t = useTexts('shell')
  // Kept in state and not in a plain ref: setting it draws the component again, so the tip gets
  // the real button once the row is mounted. Until then, and whenever no entry leads to artifacts,
  // the anchor is null.
  const [artifactsRow, setArtifactsRow] = useState<HTMLButtonElement | null>(null)
  return (
    <>
      <div className="sidebar-top">
        <button type="button" className="new-task" onClick={showNewTask}>
          <Icon of="plus" />
          {t('sidebar.newTask')}
          <Kbd>{shortcutLabel('N')}</Kbd>
        </button>
      </div>
      <Sections entries={entries.filter(({ group }) => !group)} artifactsRef={setArtifactsRow} />
      <Sections
        entries={entries.filter(({ group }) => group === 'agent')}
        heading={t('sidebar.agent')}
      />
      <TaskSections />
      <OnboardingChecklist />
      {useStore(isArtifactTipOpen) && (
        <FirstArtifactTip anchor={artifactsRow} isHidden={isHidden} />
      )}
    </>
  )
}

interface SectionsProps extends Pick<ChatNavigationProps, 'entries'> {
  readonly heading?: string
  readonly artifactsRef?: Ref<HTMLButtonElement>
}

function Sections({ entries, heading, artifactsRef }: SectionsProps) {
  const t = useTexts('shell')
  // A schedule's detail screen has no row of its own. Below, 'schedule-detail' is compared as
  // 'scheduled', so that row stays marked while one schedule is open.
  const { route: shown } = useStore(selection)
  const showCounters = useStore(settings).showCounters === true
  // Routes that are missing here get no badge. The count for customize is needed even with the
  // counters turned off, because any number above 0 also changes that row's label to the one for
  // connected apps.
  const counts: Partial<Readonly<Record<AppRouteName, number>>> = {
    projects: useSelected(projects, ({ length }) => length),
    artifacts: useArtifactCount(),
    scheduled: useStore(schedules).length,
    customize: useConnectors().length,
  }
  // This return has to stay below the hooks that fill the counts. React needs the same hooks in
  // the same order on each render, and the entries may go from none to some.
  if (entries.length === 0) return null
  return (
    <nav aria-label={heading ?? t('workspace.label')}>
      {heading && <h2 className="nav-heading">{heading}</h2>}
      <div className="nav">
        {entries.map(({ route, label, icon }) => (
          <NavRow
            key={route}
            ref={route === 'artifacts' ? artifactsRef : undefined}
            icon={icon}
            label={t(route === 'customize' && counts[route] ? 'sidebar.nav.connectedApps' : label)}
            active={(shown === 'schedule-detail' ? 'scheduled' : shown) === route}
            badge={showCounters ? counts[route] : null}
            onClick={() => navigateTo(route)}
          />
        ))}
      </div>
    </nav>
  )
}
