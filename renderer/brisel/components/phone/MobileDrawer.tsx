import { useState } from 'react'
import { STOCK_PRODUCT_NAME } from '../../../../shared/product-name'
import { brandProductName } from '../../../lib/display-styles'
import { useTexts } from '../../../lib/i18n'
import { look } from '../../../lib/look/look'
import { useStore } from '../../../lib/store'
import { Button, Icon, IconButton, Modal } from '../../../ui'
import { showsDesktopOffers } from '../../lib/desktop-offers'
import { useCurrentUser } from '../../state/account/use-current-user'
import { navigateTo } from '../../state/navigation'
import { openSettings } from '../../state/settings-dialog'
import { selection } from '../../state/store/selection'
import { LogoutDialog } from '../shell/account/UserMenu'
import { DesktopOfferDialog } from '../shell/DesktopOfferDialog'
import { DesktopTag } from '../shell/WorkspaceModeSwitch'
import { NavRow } from '../shell/sidebar/NavRow'
import { DrawerSections, type SectionName } from './DrawerSections'
import { Recents } from './Recents'
import '../shell/sidebar/sidebar.css'
import './phone.css'

interface MobileDrawerProps {
  readonly open: boolean
  readonly onClose: () => void
}

/** The sidebar's ways, in one hand. Every choice that leads to a screen closes it. */
export function MobileDrawer({ open, onClose }: MobileDrawerProps) {
  const t = useTexts('shell')
  const { route } = useStore(selection)
  // They stay while the drawer is away.
  const [showsAll, setShowsAll] = useState(false)
  const [section, setSection] = useState<SectionName | null>(null)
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
          <Recents showsAll={showsAll} onShowAll={setShowsAll} />
          <div className="drawer-line" />
          {showsDesktopOffers() && <CodeOffer />}
          <DrawerSections open={section} onOpen={setSection} />
          <NavRow
            icon="link"
            label={t('sidebar.nav.connectApps')}
            active={route === 'customize'}
            onClick={() => navigateTo('customize')}
          />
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
