/** What both sides of the share menu have: before it is shared, and after. */
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { Button, Callout } from '../../../ui'
import { isLiveApp } from '../../lib/artifacts/artifact-kinds'
import { useArtifactWebsitesEnabled } from '../../lib/feature-flags'
import { handleSsoSignIn, isSsoConnected } from '../../state/account/sso'
import { datasourceListText } from '../../state/publishing/publish-texts'
import { LoadFailedNotice, LoadStatus } from '../common/LoadStatus'
import { AccessModeEditor } from '../sharing/access/AccessModeEditor'
import { PublishNotice } from './pieces'
import type { SharePanelProps } from './panel-props'

export function useAccessLabel({ noun }: Pick<SharePanelProps, 'noun'>): string {
  const t = useTexts('artifacts')
  return t(noun === 'doc' ? 'publish.whoCanAccessDoc' : 'publish.whoCanAccess')
}

/** In place of what cannot be chosen yet. Null as soon as it can. */
export function useUnready({ view, menu, controller }: SharePanelProps) {
  const t = useTexts('artifacts')
  const { settings, accessStatus } = view
  if (menu.isPublished && accessStatus !== 'ready') {
    return (
      <LoadStatus
        status={accessStatus}
        what={t('publish.load.currentAccess')}
        onRetry={() => void controller.refresh()}
      />
    )
  }
  return settings.status === 'ready' ? null : (
    <LoadStatus
      status={settings.status}
      what={t('publish.load.sharingSettings')}
      onRetry={settings.retry}
    />
  )
}

/** What the organisation allows could not be asked. */
export function PermissionsWarning({ view: { sharing } }: Pick<SharePanelProps, 'view'>) {
  const p = useTexts('projects')
  if (!sharing || sharing.capabilities.permissionsKnown) return null
  return (
    <LoadFailedNotice
      variant="warning"
      message={p('messages.orgSharing.verdileUnreachablePermissions')}
      onRetry={sharing.retry}
    />
  )
}

/** Whether it can have an address of its own. */
export function useMayBeWebsite({ controller }: Pick<SharePanelProps, 'controller'>): boolean {
  return useArtifactWebsitesEnabled() && controller.orgMode && !isLiveApp(controller.artifact)
}

export function AccessEditor(props: SharePanelProps) {
  const { view, menu } = props
  const label = useAccessLabel(props)
  return (
    <>
      <PermissionsWarning view={view} />
      <AccessModeEditor
        value={menu.draft}
        onChange={menu.edit}
        sharing={view.sharing}
        ariaLabel={label}
        website={useMayBeWebsite(props)}
        onSubmit={menu.apply}
      />
    </>
  )
}

type NoticesProps = Pick<SharePanelProps, 'view' | 'controller'>

/** Only the hosted service can share. */
export const useIsSignedOut = (): boolean => !useStore(isSsoConnected) && host.isDesktop

export const SignInFirst = ({ onDone }: { readonly onDone: () => void }) => (
  <Callout variant="info" actions={<SignIn onDone={onDone} />}>
    {useTexts('artifacts')('publish.signInFirst')}
  </Callout>
)

export function PublishNotices({ view: { state }, controller }: NoticesProps) {
  const t = useTexts('artifacts')
  const list = datasourceListText(state.pendingDatasources)
  const canSignIn = useIsSignedOut()
  return (
    <>
      <PublishNotice variant="warning">
        {list && t('publish.datasources.notice', { list })}
      </PublishNotice>
      <PublishNotice variant="warning">{state.notice}</PublishNotice>
      {state.error && (
        <Callout variant="danger" actions={canSignIn && <SignIn onDone={controller.clearError} />}>
          {state.error}
        </Callout>
      )}
    </>
  )
}

function SignIn({ onDone }: { readonly onDone: () => void }) {
  const t = useTexts('settings')
  const signIn = async () => {
    await handleSsoSignIn()
    if (isSsoConnected.get()) onDone()
  }
  return (
    <Button size="sm" onClick={() => void signIn()}>
      {t('header.signIn')}
    </Button>
  )
}
