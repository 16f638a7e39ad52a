import { useState, type ReactNode } from 'react'
import { STOCK_WORDMARK } from '../../../../../shared/product-name'
import { brandProductName } from '../../../../lib/display-styles'
import type { PlainTextKey } from '../../../../lib/i18n'
import { useTexts } from '../../../../lib/i18n'
import { look } from '../../../../lib/look/look'
import { useStore } from '../../../../lib/store'
import { host } from '../../../../platform/host'
import { Icon, IconButton, Kbd, cx, type IconName } from '../../../../ui'
import { showsDesktopOffers } from '../../../lib/desktop-offers'
import { DesktopOfferDialog } from '../DesktopOfferDialog'
import { shortcutLabel } from '../shortcut-label'
import type { AppWorkspace } from '../../../state/store/frame'
import type { AppRouteName } from '../../../state/store/selection'
import { DesktopTag, WorkspaceModeSwitch } from '../WorkspaceModeSwitch'
import { NavRow } from './NavRow'
import { SidebarFooter, type SidebarFooterProps } from './SidebarFooter'
import { TaskSections, type TaskSectionsProps } from './TaskSections'
import './sidebar.css'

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
  readonly collapsed?: boolean
  /** Missing where the layout has no room to gain. */
  readonly onToggleCollapsed?: () => void
  readonly onOpenSearch: () => void
  readonly notices?: ReactNode
  readonly entries: readonly NavEntry[]
  readonly activeRoute: string | null
  readonly onNavigate: (route: AppRouteName) => void
  readonly counts?: Partial<Readonly<Record<AppRouteName, number>>>
  readonly workspace?: AppWorkspace
  /** Missing where there is no workspace for code. */
  readonly onWorkspaceChange?: (workspace: AppWorkspace) => void
  /** What the workspace for code lists in place of the sections and tasks. */
  readonly codeSections?: ReactNode
  readonly onNewTask: () => void
  readonly tasks: TaskSectionsProps
  /** Cards that stand above the footer. */
  readonly cards?: ReactNode
  readonly footer: SidebarFooterProps
}

export function Sidebar(props: SidebarProps) {
  const { collapsed = false, workspace = 'brisel' } = props
  const t = useTexts('shell')
  const isCode = workspace === 'code'
  return (
    <aside className={cx('sidebar', collapsed && 'is-collapsed')} inert={collapsed}>
      <div className="sidebar-inner">
        <TitleBar {...props} />
        <div className="sidebar-top">
          {showsDesktopOffers() ? (
            <CodeOffer />
          ) : (
            props.onWorkspaceChange && (
              <WorkspaceModeSwitch value={workspace} onChange={props.onWorkspaceChange} />
            )
          )}
          <button type="button" className="new-task" onClick={props.onNewTask}>
            <Icon of="plus" />
            {t(isCode ? 'sidebar.newCodeTask' : 'sidebar.newTask')}
            <Kbd>{shortcutLabel('N')}</Kbd>
          </button>
        </div>
        {isCode ? (
          props.codeSections
        ) : (
          <>
            <Sections {...props} entries={props.entries.filter(({ group }) => !group)} />
            <Sections
              {...props}
              entries={props.entries.filter(({ group }) => group === 'agent')}
              heading={t('sidebar.agent')}
            />
            <TaskSections {...props.tasks} />
          </>
        )}
        {props.cards}
        <SidebarFooter {...props.footer} />
      </div>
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

interface SectionsProps extends SidebarProps {
  readonly heading?: string
}

function Sections({ entries, heading, counts = {}, ...props }: SectionsProps) {
  const t = useTexts('shell')
  if (entries.length === 0) return null
  return (
    <nav aria-label={heading ?? t('workspace.label')}>
      {heading && <h2 className="nav-heading">{heading}</h2>}
      <div className="nav">
        {entries.map(({ route, label, icon }) => (
          <NavRow
            key={route}
            icon={icon}
            label={t(route === 'customize' && counts[route] ? 'sidebar.nav.connectedApps' : label)}
            active={props.activeRoute === route}
            badge={props.tasks.showCounters ? counts[route] : null}
            onClick={() => props.onNavigate(route)}
          />
        ))}
      </div>
    </nav>
  )
}

function TitleBar({ collapsed, onToggleCollapsed, onOpenSearch, notices }: SidebarProps) {
  const t = useTexts('shell')
  const { logo, navTitle, navTitleHidden } = useStore(look)
  const withKey = (name: string, letter: string) => `${name}  (${shortcutLabel(letter)})`
  const toggle = t(collapsed ? 'sidebar.expand' : 'sidebar.collapse')
  return (
    <header className="titlebar" data-mac={host.isMac() || undefined}>
      <IconButton
        of="panelLeft"
        size="sm"
        iconSize={16}
        className={cx(!onToggleCollapsed && 'is-absent')}
        label={toggle}
        tooltip={withKey(toggle, 'B')}
        disabled={!onToggleCollapsed}
        aria-hidden={!onToggleCollapsed || undefined}
        tabIndex={onToggleCollapsed ? undefined : -1}
        onClick={onToggleCollapsed}
      />
      <IconButton
        of="search"
        size="sm"
        iconSize={16}
        label={t('search.ariaLabel')}
        tooltip={withKey(t('search.ariaLabel'), 'K')}
        onClick={onOpenSearch}
      />
      {notices}
      <span className="brand">
        {logo && <img src={logo} alt="" />}
        {!navTitleHidden && (navTitle ?? brandProductName(STOCK_WORDMARK))}
      </span>
    </header>
  )
}
