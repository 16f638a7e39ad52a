import { useState } from 'react'
import { STOCK_SHORT_NAME } from '../../../../../shared/product-name'
import { brandProductName } from '../../../../lib/product-name'
import {
  API_KEYS_URL,
  BILLING_URL,
  DOCUMENTATION_URL,
  ORGANIZATION_MEMBERS_URL,
  ORGANIZATION_SETTINGS_URL,
  SUPPORT_URL,
  withOrganizationContext,
} from '../../../../lib/hosted/hosted-links'
import { useTexts, type PlainTextKey } from '../../../../lib/i18n'
import { openAddress } from '../../../../lib/open-address'
import { host } from '../../../../platform/host'
import { Icon, Menu, type IconName, type MenuEntry } from '../../../../ui'
import { countRunningWork } from '../../../state/account/running-work'
import { useLogout } from '../../../state/account/use-logout'
import { openSettings } from '../../../state/settings-dialog'
import {
  trackBillingOpened,
  trackMenuApiDocsClicked,
  trackMenuApiKeysClicked,
} from '../../../lib/analytics'
import type { CurrentUser } from '../../../lib/account/user'
import { canShowActions } from '../../../lib/turn/agent-errors'
import { useLoad } from '../../common/use-load'
import { ConfirmModal } from '../ConfirmModal'
import { useOrganizationMenu } from './organization-menu'
import { OrgIcon, UserAvatar } from './pictures'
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

/** Who is signed in, and what belongs to their account. */
export function UserMenu({ user }: { readonly user: CurrentUser }) {
  const t = useTexts('shell')
  const [isLeaving, setIsLeaving] = useState(false)
  const identity = user.email ?? user.username ?? user.name
  const organization = useOrganizationMenu(user)
  const pageEntry = ({ label, icon, url, isScoped, onOpen }: Page): MenuEntry => ({
    label: t(label),
    icon: <Icon of={icon} size={14} />,
    hint: <Icon of="externalLink" size={12} />,
    title: t('common.opensInBrowser'),
    onClick: () => {
      onOpen?.()
      const scope = { organizationId: organization.organizationId, subject: user.sub }
      openAddress(isScoped ? withOrganizationContext(url, scope) : url)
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
            {organization.label !== null && (
              <span className="user-menu-org">
                ·
                <OrgIcon
                  iconUrl={organization.iconUrl}
                  label={organization.label}
                  size={14}
                  fallback={false}
                />
                <span className="cut">{organization.label}</span>
              </span>
            )}
            <Icon of="chevDown" size={12} />
          </button>
        }
        items={[
          identity !== null && { heading: <span title={identity}>{identity}</span> },
          identity !== null && { divider: true },
          organization.rows.length > 0 && { heading: t('userMenu.organization') },
          ...organization.rows,
          organization.rows.length > 0 && { divider: true },
          { heading: t('userMenu.account') },
          {
            label: t('userMenu.settings'),
            icon: <Icon of="settings" size={14} />,
            onClick: () => openSettings(),
          },
          ...PAGES.filter(({ url }) => canShowActions() || url !== BILLING_URL).map(pageEntry),
          organization.label !== null && pageEntry(MANAGE),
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
  // The desktop's server begins anew for the next person.
  const asks = props.open && host.isDesktop
  const { value: count = 0 } = useLoad(asks ? 'running work' : null, '', countRunningWork)
  const stopsTasks = count > 0 && !loggingOut && t('logout.stopsTasks', { count })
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
      note={waitNote || stopsTasks}
      onConfirm={() => void logout()}
    />
  )
}
