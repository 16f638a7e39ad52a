import { useState } from 'react'
import { STOCK_SHORT_NAME } from '../../../../../shared/product-name'
import { brandProductName } from '../../../../lib/display-styles'
import {
  API_KEYS_URL,
  BILLING_URL,
  DOCUMENTATION_URL,
  ORGANIZATION_MEMBERS_URL,
  ORGANIZATION_SETTINGS_URL,
  SUPPORT_URL,
  withOrganizationContext,
} from '../../../../lib/hosted-links'
import { useTexts, type PlainTextKey } from '../../../../lib/i18n'
import { host } from '../../../../platform/host'
import { Icon, Menu, type IconName, type MenuEntry } from '../../../../ui'
import { useLogout } from '../../../hooks/useLogout'
import {
  trackBillingOpened,
  trackMenuApiDocsClicked,
  trackMenuApiKeysClicked,
} from '../../../lib/analytics'
import { userInitials, type CurrentUser } from '../../../lib/account/user'
import { ConfirmModal } from '../ConfirmModal'
import './account.css'

interface Page {
  readonly label: PlainTextKey<'shell'>
  readonly icon: IconName
  readonly url: string
  /** It opens on the organisation that is shown here. */
  readonly isScoped?: boolean
  readonly onOpen?: () => void
}

const PAGES: readonly Page[] = [
  {
    label: 'userMenu.billing',
    icon: 'card',
    url: BILLING_URL,
    isScoped: true,
    onOpen: () => trackBillingOpened('nav'),
  },
  { label: 'userMenu.members', icon: 'people', url: ORGANIZATION_MEMBERS_URL, isScoped: true },
  {
    label: 'userMenu.apiKeys',
    icon: 'key',
    url: API_KEYS_URL,
    isScoped: true,
    onOpen: trackMenuApiKeysClicked,
  },
  {
    label: 'userMenu.apiDocs',
    icon: 'doc',
    url: DOCUMENTATION_URL,
    onOpen: trackMenuApiDocsClicked,
  },
  { label: 'userMenu.help', icon: 'help', url: SUPPORT_URL },
]
const MANAGE: Page = {
  label: 'userMenu.manageOrg',
  icon: 'building',
  url: ORGANIZATION_SETTINGS_URL,
  isScoped: true,
}

interface UserMenuProps {
  readonly user: CurrentUser
  /** Missing as long as there are no settings to open. */
  readonly onOpenSettings?: () => void
}

/** Who is signed in, and what belongs to their account. */
export function UserMenu({ user, onOpenSettings }: UserMenuProps) {
  const t = useTexts('shell')
  const [isLeaving, setIsLeaving] = useState(false)
  const identity = user.email ?? user.username ?? user.name
  const organization = user.org
  const pageEntry = ({ label, icon, url, isScoped, onOpen }: Page): MenuEntry => ({
    label: t(label),
    icon: <Icon of={icon} size={14} />,
    hint: <Icon of="externalLink" size={12} />,
    title: t('common.opensInBrowser'),
    onClick: () => {
      onOpen?.()
      const scope = { organizationId: user.orgId, subject: user.sub }
      void host.openExternal(isScoped ? withOrganizationContext(url, scope) : url)
    },
  })
  return (
    <>
      <Menu
        side="top"
        align="start"
        width={260}
        ariaLabel={t('userMenu.account')}
        trigger={
          <button type="button" className="user-menu">
            <UserAvatar user={user} />
            <span className="cut">{user.name ?? user.username ?? user.email}</span>
          </button>
        }
        items={[
          identity !== null && { heading: <span title={identity}>{identity}</span> },
          identity !== null && { divider: true },
          organization !== null && { heading: t('userMenu.organization') },
          organization !== null && {
            id: 'organization-active',
            label: organization,
            hint: <Icon of="check" size={14} />,
            disabled: true,
          },
          organization !== null && { divider: true },
          { heading: t('userMenu.account') },
          onOpenSettings && {
            label: t('userMenu.settings'),
            icon: <Icon of="settings" size={14} />,
            onClick: onOpenSettings,
          },
          ...PAGES.map(pageEntry),
          organization !== null && pageEntry(MANAGE),
          { divider: true },
          {
            label: t('userMenu.logout'),
            icon: <Icon of="signOut" size={14} />,
            danger: true,
            onClick: () => setIsLeaving(true),
          },
        ]}
      />
      <LogoutDialog open={isLeaving} onClose={() => setIsLeaving(false)} />
    </>
  )
}

export function LogoutDialog(props: { readonly open: boolean; readonly onClose: () => void }) {
  const t = useTexts('shell')
  const { loggingOut, waitNote, logout } = useLogout()
  return (
    <ConfirmModal
      {...props}
      title={t('logout.title', { product: brandProductName(STOCK_SHORT_NAME) })}
      message={t(host.isWeb ? 'logout.messageWebVerdile' : 'logout.messageDesktop')}
      confirmLabel={t('logout.confirm')}
      destructive
      busy={loggingOut}
      busyLabel={t('userMenu.signingOut')}
      dismissableWhileBusy
      note={waitNote}
      onConfirm={() => void logout()}
    />
  )
}

export function UserAvatar({ user }: { readonly user: CurrentUser }) {
  return (
    <span className="avatar" aria-hidden="true">
      {userInitials(user)}
    </span>
  )
}
