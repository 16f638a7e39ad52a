import { useState, type ReactNode } from 'react'
import { STOCK_PRODUCT_NAME } from '../../../../shared/product-name'
import { brandProductName } from '../../../lib/product-name'
import { useTexts } from '../../../lib/i18n'
import { look } from '../../../lib/look/look'
import { useStore } from '../../../lib/store'
import { Button, Icon, IconButton, Modal } from '../../../ui'
import { showsDesktopOffers } from '../../lib/desktop-offers'
import { useCodeModePreference } from '../../lib/settings/code-mode-preference'
import { useCurrentUser } from '../../state/account/use-current-user'
import { changeWorkspace, navigateTo } from '../../state/navigation'
import { openSettings } from '../../state/settings-dialog'
import { workspace } from '../../state/store/frame'
import { selection } from '../../state/store/selection'
import { LogoutDialog } from '../shell/account/UserMenu'
import { DesktopOfferDialog } from '../shell/DesktopOfferDialog'
import { DesktopTag, WorkspaceModeSwitch } from '../shell/WorkspaceModeSwitch'
import { NavRow } from '../shell/sidebar/NavRow'
import { DrawerSections, type SectionName } from './DrawerSections'
import { Recents } from './Recents'
import '../shell/sidebar/sidebar.css'
import './phone.css'

interface MobileDrawerProps {
  readonly open: boolean
  readonly onClose: () => void
  /** What another workspace than the chat lists there. */
  readonly children?: ReactNode
}

/** The sidebar's ways, in one hand. Every choice that leads to a screen closes it. */
export function MobileDrawer({ open, onClose, children }: MobileDrawerProps) {
  const t = useTexts('shell')
  // They stay while the drawer is away.
  const [folds, setFolds] = useState<Folds>({ showsAll: false, section: null })
  return (
    <Modal open={open} onClose={onClose} placement="left" ariaLabel={t('workspace.label')}>
      <nav className="drawer" aria-label={t('workspace.label')}>
        <header>
          <Brand />
          <IconButton
            of="close"
            iconSize={20}
            label={t('mobile.closeMenu')}
            tooltip={null}
            data-modal-close=""
            onClick={onClose}
          />
        </header>
        <div className="drawer-page">
          <Workspaces />
          {children ?? <ChatWays folds={folds} onFold={setFolds} />}
          <NavRow
            icon="settings"
            label={t('sidebar.settings')}
            onClick={() => {
              onClose()
              openSettings()
            }}
          />
        </div>
        <Foot />
      </nav>
    </Modal>
  )
}

/** A desktop's window can be as narrow as a phone. */
function Workspaces() {
  const shown = useStore(workspace)
  const { enabled: offersCode } = useCodeModePreference()
  if (!offersCode) return null
  return (
    <div className="sidebar-top">
      <WorkspaceModeSwitch value={shown} onChange={changeWorkspace} />
    </div>
  )
}

interface Folds {
  /** All recent tasks, not only the newest. */
  readonly showsAll: boolean
  readonly section: SectionName | null
}

interface ChatWaysProps {
  readonly folds: Folds
  readonly onFold: (folds: Folds) => void
}

function ChatWays({ folds, onFold }: ChatWaysProps) {
  const t = useTexts('shell')
  const { route } = useStore(selection)
  return (
    <>
      <button
        type="button"
        className="nav-row of-chat"
        aria-current={route === 'home' || route === 'task' ? 'page' : undefined}
        onClick={() => navigateTo('home')}
      >
        <Icon of="chat" size={20} />
        <span>
          {t('mobile.chat')}
          <span className="second">{t('mobile.chatSubtitle')}</span>
        </span>
      </button>
      <Recents showsAll={folds.showsAll} onShowAll={(showsAll) => onFold({ ...folds, showsAll })} />
      <div className="drawer-line" />
      {showsDesktopOffers() && <CodeOffer />}
      <DrawerSections open={folds.section} onOpen={(section) => onFold({ ...folds, section })} />
      <NavRow
        icon="link"
        label={t('sidebar.nav.connectApps')}
        active={route === 'customize'}
        onClick={() => navigateTo('customize')}
      />
    </>
  )
}

function Brand() {
  const { logo, navTitle, navTitleHidden } = useStore(look)
  return (
    <span className="drawer-brand">
      {logo && <img src={logo} alt="" />}
      {!navTitleHidden && (
        <span className="cut">{navTitle ?? brandProductName(STOCK_PRODUCT_NAME)}</span>
      )}
    </span>
  )
}

/** A phone has no workspace for code. It says where there is one. */
function CodeOffer() {
  const t = useTexts('shell')
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <button
        type="button"
        className="nav-row"
        aria-haspopup="dialog"
        onClick={() => setIsOpen(true)}
      >
        <Icon of="code" />
        {t('workspaceMode.code')}
        <DesktopTag />
      </button>
      <DesktopOfferDialog
        feature={isOpen ? 'code_mode' : null}
        entry="mobile_drawer"
        onClose={() => setIsOpen(false)}
      />
    </>
  )
}

function Foot() {
  const t = useTexts('shell')
  const user = useCurrentUser()
  const [isLeaving, setIsLeaving] = useState(false)
  if (!user) return null
  return (
    <footer>
      <span className="cut" title={user.email ?? undefined}>
        {user.email ?? user.name ?? t('mobile.signedIn')}
      </span>
      <Button variant="subtle" size="sm" onClick={() => setIsLeaving(true)}>
        {t('mobile.logOut')}
      </Button>
      <LogoutDialog open={isLeaving} onClose={() => setIsLeaving(false)} />
    </footer>
  )
}
