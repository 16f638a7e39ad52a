/*
 * Builds the frame that the workspaces share: the title bar, the switch between workspaces, the
 * list passed in as children, and the update, call and footer parts below it. The parts read their
 * own state from stores, so the caller only decides whether the sidebar is collapsed, how it is
 * toggled and what it lists. Choosing a workspace either changes it or, where code mode is not on
 * offer, opens a dialog about the desktop app.
 */
import { useState, type ReactNode } from 'react'
import { STOCK_WORDMARK } from '../../../../../shared/product-name'
import { brandProductName } from '../../../../lib/product-name'
import { useTexts } from '../../../../lib/i18n'
import { look } from '../../../../lib/look/look'
import { useStore } from '../../../../lib/store'
import { IconButton, cx } from '../../../../ui'
import { showsDesktopOffers } from '../../../lib/desktop-offers'
import { useCodeModePreference } from '../../../lib/settings/code-mode-preference'
import {
  openNotice,
  readAllNotices,
  serverNotices,
  showNotices,
} from '../../../state/actions/server-notices'
import { changeWorkspace, openSearch } from '../../../state/navigation'
import { workspace } from '../../../state/store/frame'
import { UpdatePill } from '../../checklist/UpdatePill'
import { CallIn } from '../../voice/parts'
import { DesktopOfferDialog } from '../DesktopOfferDialog'
import { NoticesMenu } from '../NoticesMenu'
import { shortcutLabel } from '../shortcut-label'
import { DesktopTag, WorkspaceModeSwitch } from '../WorkspaceModeSwitch'
import { SidebarFooter } from './SidebarFooter'
import './sidebar.css'

interface SidebarProps {
  readonly collapsed?: boolean
  /** Missing where the layout has no room to gain. */
  readonly onToggle?: () => void
  /** What the workspace lists there. */
  readonly children: ReactNode
}

/** What stands around every workspace's own list. */
export function Sidebar({ collapsed = false, onToggle, children }: SidebarProps) {
  // Collapsing does not unmount anything: the children keep their state. The inert attribute is
  // what keeps the hidden buttons from being focused or clicked, so it has to go along with the
  // class.
  const t = useTexts('shell')
  return (
    <aside
      className={cx('sidebar', collapsed && 'is-collapsed')}
      aria-label={t('sidebar.ariaLabel')}
      inert={collapsed}
    >
      <div className="sidebar-inner">
        <TitleBar collapsed={collapsed} onToggle={onToggle} />
        <WorkspaceSwitch />
        {children}
        <UpdatePill />
        <CallIn place="sidebar" />
        <SidebarFooter />
      </div>
    </aside>
  )
}

function WorkspaceSwitch() {
  const shown = useStore(workspace)
  const { enabled: offersCode } = useCodeModePreference()
  // There are three outcomes. With code mode enabled the real switch is shown, without it the
  // offer is shown where desktop offers are allowed, and otherwise the whole block is left out,
  // its wrapper included.
  if (!offersCode && !showsDesktopOffers()) return null
  return (
    <div className="sidebar-top">
      {offersCode ? (
        <WorkspaceModeSwitch value={shown} onChange={changeWorkspace} />
      ) : (
        <CodeOffer />
      )}
    </div>
  )
}

/** A hosted page has no workspace for code. It says where there is one. */
function CodeOffer() {
  // The switch is held at "brisel", so choosing something else never moves it and only opens the
  // dialog. The dialog stays mounted and is closed by passing null as its feature.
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

/**
 * The store's value is spread into the menu, so its fields have to match the props of NoticesMenu.
 * The handlers written after the spread win over fields of the same name.
 */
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

/**
 * Without onToggle the first button is still rendered, but it is disabled, hidden from assistive
 * technology and taken out of the Tab order. The class is-absent marks it for the styles.
 */
function TitleBar({ collapsed, onToggle }: Pick<SidebarProps, 'collapsed' | 'onToggle'>) {
  const t = useTexts('shell')
  const { logo, navTitle, navTitleHidden } = useStore(look)
  // Only a null or undefined navTitle falls back to the product name. An empty string is kept as
  // the title.
  const title = navTitle ?? brandProductName(STOCK_WORDMARK)
  // For the name "Search" and the letter K this gives "Search  (⌘K)" on Apple systems and "Search
  // (Ctrl+K)" elsewhere. It only writes the keys down; nothing here listens for them.
  const withKey = (name: string, letter: string) => `${name}  (${shortcutLabel(letter)})`
  // While collapsed, this button is inert together with the rest of the sidebar, so the click that
  // expands it has to come from a control outside.
  const toggle = t(collapsed ? 'sidebar.expand' : 'sidebar.collapse')
  return (
    <header className="titlebar">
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
