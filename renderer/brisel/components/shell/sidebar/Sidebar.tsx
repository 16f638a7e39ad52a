import { useState, type Ref } from 'react'
import { STOCK_WORDMARK } from '../../../../../shared/product-name'
import { brandProductName } from '../../../../lib/display-styles'
import type { PlainTextKey } from '../../../../lib/i18n'
import { useTexts } from '../../../../lib/i18n'
import { look } from '../../../../lib/look/look'
import { createPart } from '../../../../lib/part'
import { useStore } from '../../../../lib/store'
import { host } from '../../../../platform/host'
import { Icon, IconButton, Kbd, cx, type IconName } from '../../../../ui'
import { showsDesktopOffers } from '../../../lib/desktop-offers'
import { DesktopOfferDialog } from '../DesktopOfferDialog'
import { shortcutLabel } from '../shortcut-label'
import {
  openNotice,
  readAllNotices,
  serverNotices,
  showNotices,
} from '../../../state/actions/server-notices'
import { useConnectors } from '../../../state/data/connections'
import { schedules } from '../../../state/data/schedules'
import { settings } from '../../../state/data/settings'
import { navigateTo, openSearch, showNewTask } from '../../../state/navigation'
import { isArtifactTipOpen } from '../../../state/onboarding'
import { selection, type AppRouteName } from '../../../state/store/selection'
import { OnboardingChecklist } from '../../checklist/OnboardingChecklist'
import { UpdatePill } from '../../checklist/UpdatePill'
import { NoticesMenu } from '../NoticesMenu'
import { DesktopTag, WorkspaceModeSwitch } from '../WorkspaceModeSwitch'
import { NavRow } from './NavRow'
import { SidebarFooter } from './SidebarFooter'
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

export interface SidebarProps {
  readonly entries: readonly NavEntry[]
  readonly collapsed?: boolean
  /** Missing where the layout has no room to gain. */
  readonly onToggle?: () => void
}

export function Sidebar({ entries, collapsed = false, onToggle }: SidebarProps) {
  const t = useTexts('shell')
  const [artifactsRow, setArtifactsRow] = useState<HTMLButtonElement | null>(null)
  return (
    <aside className={cx('sidebar', collapsed && 'is-collapsed')} inert={collapsed}>
      <div className="sidebar-inner">
        <TitleBar collapsed={collapsed} onToggle={onToggle} />
        <div className="sidebar-top">
          {showsDesktopOffers() && <CodeOffer />}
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
        <UpdatePill />
        <SidebarFooter />
      </div>
      {useStore(isArtifactTipOpen) && (
        <FirstArtifactTip anchor={artifactsRow} isHidden={collapsed} />
      )}
    </aside>
  )
}

/** A hosted page has no workspace for code. It says where there is one. */
function CodeOffer() {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <WorkspaceModeSwitch
        value="brisel"
        onChange={() => setIsOpen(true)}
        codeTag={<DesktopTag />}
      />
      <DesktopOfferDialog
        feature={isOpen ? 'code_mode' : null}
        entry="sidebar_switch"
        onClose={() => setIsOpen(false)}
      />
    </>
  )
}

interface SectionsProps extends Pick<SidebarProps, 'entries'> {
  readonly heading?: string
  readonly artifactsRef?: Ref<HTMLButtonElement>
}

function Sections({ entries, heading, artifactsRef }: SectionsProps) {
  const t = useTexts('shell')
  const { route: shown } = useStore(selection)
  const showCounters = useStore(settings).showCounters === true
  const counts: Partial<Readonly<Record<AppRouteName, number>>> = {
    scheduled: useStore(schedules).length,
    customize: useConnectors().length,
  }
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

function Notices() {
  return (
    <NoticesMenu
      {...useStore(serverNotices)}
      showList={() => void showNotices()}
      openNotice={(notice) => void openNotice(notice)}
      markAllRead={readAllNotices}
    />
  )
}

function TitleBar({ collapsed, onToggle }: Pick<SidebarProps, 'collapsed' | 'onToggle'>) {
  const t = useTexts('shell')
  const { logo, navTitle, navTitleHidden } = useStore(look)
  const title = navTitle ?? brandProductName(STOCK_WORDMARK)
  const withKey = (name: string, letter: string) => `${name}  (${shortcutLabel(letter)})`
  const toggle = t(collapsed ? 'sidebar.expand' : 'sidebar.collapse')
  return (
    <header className="titlebar" data-mac={host.isMac() || undefined}>
      <IconButton
        of="panelLeft"
        size="sm"
        iconSize={16}
        className={cx(!onToggle && 'is-absent')}
        data-twin="sidebar"
        label={toggle}
        tooltip={withKey(toggle, 'B')}
        disabled={!onToggle}
        aria-hidden={!onToggle || undefined}
        tabIndex={onToggle ? undefined : -1}
        onClick={onToggle}
      />
      <IconButton
        of="search"
        size="sm"
        iconSize={16}
        label={t('search.ariaLabel')}
        tooltip={withKey(t('search.ariaLabel'), 'K')}
        onClick={openSearch}
      />
      <Notices />
      <span className="brand">
        {logo && <img src={logo} alt="" />}
        {!navTitleHidden && (
          <span className="cut" title={title}>
            {title}
          </span>
        )}
      </span>
    </header>
  )
}
