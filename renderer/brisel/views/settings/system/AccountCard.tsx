import { useEffect, useState } from 'react'
import { orgDisplayName, organizationLabel } from '../../../../../shared/hosted/quorl-orgs'
import { CONSOLE_HOME_URL, withOrganizationContext } from '../../../../lib/hosted/hosted-links'
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { host } from '../../../../platform/host'
import { Badge, Button, Callout, Icon, Tooltip, type IconName } from '../../../../ui'
import { OutsideLink } from '../../../components/markdown/OutsideLink'
import { UserAvatar } from '../../../components/shell/account/pictures'
import { LogoutDialog } from '../../../components/shell/account/UserMenu'
import type { CurrentUser } from '../../../lib/account/user'
import { handleSsoSignIn, isSsoConnected, ssoError } from '../../../state/account/sso'
import { useCurrentUser } from '../../../state/account/use-current-user'
import { useLogout } from '../../../state/account/use-logout'
import { useOrganizations } from '../../../state/account/use-organizations'
import { settingsPlace } from '../../../state/settings-dialog'
import { SettingsSaveFooter } from '../layout/SettingsSaveFooter'
import { SettingsRow, SettingsSectionCard } from '../layout/SettingsSectionCard'
import { AccountDeletionCard } from './AccountDeletionCard'
import '../layout/layout.css'
import './account.css'

/** Who is signed in to the hosted service, or how to. */
export function AccountCard() {
  const isConnected = useStore(isSsoConnected)
  const user = useCurrentUser(isConnected)
  return (
    <SettingsSaveFooter>
      {user ? <SignedIn user={user} /> : host.isDesktop ? !isConnected && <SignIn /> : <Managed />}
    </SettingsSaveFooter>
  )
}

function SignedIn({ user }: { readonly user: CurrentUser }) {
  const t = useTexts('settingsSystem')
  const app = useTexts('app')
  const { activeOrg } = useOrganizations(user.sub)
  const organization = organizationLabel(activeOrg, app) ?? orgDisplayName(user.org, app)
  const scope = { organizationId: activeOrg?.id ?? user.orgId, subject: user.sub }
  return (
    <SettingsSectionCard
      className="person"
      title={
        <>
          <UserAvatar user={user} />
          {user.name ?? user.email ?? user.username}
        </>
      }
      description={user.name && user.email}
      aside={
        <OutsideLink className="link" href={withOrganizationContext(CONSOLE_HOME_URL, scope)}>
          Verdile ↗
        </OutsideLink>
      }
    >
      {(user.username || organization) && (
        <dl className="person-facts">
          {user.username && <Fact name={t('account.username')} value={user.username} />}
          {organization && <Fact name={t('account.organization')} value={organization} />}
        </dl>
      )}
      {host.isDesktop && <SignOutRow />}
      {host.isMobileShell && <AccountDeletionCard />}
    </SettingsSectionCard>
  )
}

const Fact = ({ name, value }: { readonly name: string; readonly value: string }) => (
  <div>
    <dt>{name}</dt>
    <dd>{value}</dd>
  </div>
)

function SignOutRow() {
  const t = useTexts('settingsSystem')
  const shell = useTexts('shell')
  const { loggingOut } = useLogout()
  const [isAsking, setIsAsking] = useState(false)
  return (
    <SettingsRow beside title={t('account.signOut')} subtitle={shell('logout.paneSubtitle')}>
      <Tooltip content={shell('logout.tooltip')} side="top">
        <Button size="sm" variant="danger" busy={loggingOut} onClick={() => setIsAsking(true)}>
          {t(loggingOut ? 'account.signingOut' : 'account.signOut')}
        </Button>
      </Tooltip>
      <LogoutDialog open={isAsking} onClose={() => setIsAsking(false)} />
    </SettingsRow>
  )
}

const FEATURES = [
  { name: 'router', icon: 'route' },
  { name: 'remote', icon: 'cloud' },
  { name: 'share', icon: 'people' },
  { name: 'unified', icon: 'card' },
] as const satisfies readonly { readonly name: string; readonly icon: IconName }[]

function SignIn() {
  const t = useTexts('settingsSystem')
  const error = useStore(ssoError)
  const begin = () => {
    settingsPlace.set(null)
    void handleSsoSignIn()
  }
  // What was wrong the last time is read here, and not met again.
  useEffect(() => () => ssoError.set(''), [])
  return (
    <SettingsSectionCard
      title={t('account.signIn.title')}
      description={t('account.signIn.subtitle')}
    >
      <ul className="sign-in-features">
        {FEATURES.map(({ name, icon }) => (
          <li key={name}>
            <Icon of={icon} />
            <h3>
              {t(`account.signIn.features.${name}.label`)}
              {name === 'remote' && (
                <Badge size="xs" variant="muted">
                  {t('account.signIn.comingSoon')}
                </Badge>
              )}
            </h3>
            <p className="setting-sub">{t(`account.signIn.features.${name}.desc`)}</p>
          </li>
        ))}
      </ul>
      {error && (
        <Callout variant="danger" className="sign-in-error">
          {t('account.signIn.error', { error })}
        </Callout>
      )}
      <Button variant="primary" onClick={begin}>
        {t('account.signIn.button')}
      </Button>
    </SettingsSectionCard>
  )
}

function Managed() {
  const t = useTexts('settingsSystem')
  return (
    <SettingsSectionCard title={t('account.web.title')}>
      <p className="setting-block">{t('account.web.body')}</p>
    </SettingsSectionCard>
  )
}
