/*
 * Shows what is already shared: the address, one section that can change, the statistics switch,
 * notices and the footer. The field menu.shown decides which section is drawn, and the sections
 * move between each other by calling menu.show. Drafts of the access live in the menu, while a new
 * password is held by the panel, as both the section and the footer need it. Apart from the
 * statistics switch, changes wait until they are submitted.
 */
import { useEffect, useState } from 'react'
import { brandProductName } from '../../../lib/product-name'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Callout } from '../../../ui'
import { accessCardOf } from '../../lib/sharing/share-state'
import { logLinkCopied } from '../../state/publishing/share-events'
import { AccessModeEditor, RevealablePassword } from '../sharing/access/AccessModeEditor'
import { NamedList, namedIn } from './AccessSummary'
import { AnalyticsCollectToggle } from './AnalyticsCollectToggle'
import {
  AccessEditor,
  PermissionsWarning,
  PublishNotices,
  useAccessLabel,
  useMayBeWebsite,
  useUnready,
} from './panel-parts'
import { CopyLinkField, PublishLinkAction, PublishNotice, SharePart } from './pieces'
import { savePassword, type PasswordProps, type SharePanelProps } from './panel-props'
import { SharedFooter } from './SharedFooter'
import { VersionList } from './VersionList'
import './publish.css'

/**
 * The pattern is anchored at both ends and tests the host name alone: 'app.localhost' matches,
 * 'localhost.example.com' doesn't. URL.parse gives null for an address it can't read, which
 * becomes an empty name and so false.
 */
const isOnThisComputer = (url: string): boolean =>
  /^(?:localhost|127\.0\.0\.1|.+\.localhost)$/.test(URL.parse(url)?.hostname ?? '')

/** For what others can open: where, who, and what can be changed of it. */
export function SharedPanel(props: SharePanelProps) {
  const { view, menu, controller, stats } = props
  const t = useTexts('artifacts')
  const { state, isShared } = view
  const isWebsite = state.accessMode === 'website'
  // Kept here and not in the password section, so that the footer's save button sees what is
  // typed. The text also outlasts a change of section.
  const [password, setPassword] = useState('')
  // While access is being edited the draft's mode counts, so the statistics part comes and goes
  // with the choice before it is applied.
  const { mode } = menu.shown === 'access' ? menu.draft : view.current
  // Statistics are offered only where other people open the page as something other than a
  // website, and never beside the version list.
  const hasAnalytics = menu.shown !== 'versions' && mode !== 'private' && mode !== 'website'
  // Loads the statistics when the panel appears, and again if the controller changes or the page
  // stops being a website.
  useEffect(() => {
    if (!isWebsite) void stats.reload()
  }, [stats, isWebsite])
  return (
    <>
      <h2 className="share-title">{t(isShared ? 'publish.shared' : 'publish.share')}</h2>
      <div className="share-body">
        <SharePart label={t(isWebsite ? 'publish.websiteAddress' : 'publish.websiteUrl')}>
          <CopyLinkField url={state.publishedUrl} onCopied={() => logLinkCopied(controller)} />
          {isOnThisComputer(state.publishedUrl) && (
            <p className="share-second">{t('publish.opensHereOnly')}</p>
          )}
        </SharePart>
        <Section {...props} password={password} onPassword={setPassword} />
        {hasAnalytics && (
          <SharePart label={t('analytics.title')}>
            <AnalyticsCollectToggle stats={stats} />
          </SharePart>
        )}
        {state.linkOwnerRecorded === false && !state.notice && (
          <PublishNotice variant="warning">
            {t('publish.linkLeftLive.unrecorded', { product: brandProductName() })}
          </PublishNotice>
        )}
        <PublishNotices {...props} />
      </div>
      <SharedFooter {...props} password={password} onPassword={setPassword} />
    </>
  )
}

function Section(props: SharePanelProps & PasswordProps) {
  const { menu } = props
  // Each case returns, and only one section is mounted at a time, so state inside a section is
  // lost on switching.
  switch (menu.shown) {
    case 'summary':
      return <Summary {...props} />
    case 'access':
      return <Access {...props} />
    case 'password':
      return <Password {...props} />
    case 'versions':
      return <Versions {...props} />
  }
}

/**
 * Shows the access in force, and links to the sections that change it. The link to the versions
 * appears only from two versions on, and not where edits are followed or an organization is in
 * charge.
 */
function Summary(props: SharePanelProps) {
  const { view, menu, controller, followsEdits = false } = props
  const t = useTexts('artifacts')
  const label = useAccessLabel(props)
  const mayBeWebsite = useMayBeWebsite(props)
  const unready = useUnready(props)
  const { state, sharing, current } = view
  const { versions, accessMode } = state
  // The published state itself serves as the publication record, so the names listed are those in
  // force and not those of a draft.
  const named = { publication: state, organization: sharing }
  const card = accessCardOf(state, { orgSharing: sharing !== null, orgName: sharing?.orgName })
  // Stands after all the hooks, whose number must not vary between renders.
  if (unready) return <SharePart label={label}>{unready}</SharePart>
  return (
    <SharePart
      label={label}
      action={
        current.mode === 'specific' && (
          <PublishLinkAction onClick={() => menu.show('access')}>
            {t('publish.editList')}
          </PublishLinkAction>
        )
      }
    >
      <PermissionsWarning view={view} />
      <AccessModeEditor
        value={current}
        onChange={(next) => {
          // Picking a mode here saves nothing. It opens the access section and hands the choice to
          // menu.edit, and the footer then offers to apply it.
          menu.show('access')
          menu.edit(next)
        }}
        sharing={sharing}
        ariaLabel={label}
        website={mayBeWebsite}
        chosenDesc={namedIn(named).summary || card.desc}
        showEditor={false}
      />
      <NamedList {...named} />
      <div className="share-links">
        {accessMode === 'password' && (
          <PublishLinkAction onClick={() => menu.show('password')}>
            {t('publish.changePassword')}
          </PublishLinkAction>
        )}
        {!followsEdits && !controller.orgMode && versions.length > 1 && (
          <PublishLinkAction onClick={() => menu.show('versions')}>
            {t('publish.versionHistoryCount', { count: versions.length })}
          </PublishLinkAction>
        )}
      </div>
    </SharePart>
  )
}

/**
 * Leads back to the summary from the other three sections. It only changes what is shown and calls
 * nothing on the controller.
 */
const Dismiss = ({ menu }: Pick<SharePanelProps, 'menu'>) => {
  const t = useTexts('artifacts')
  return (
    <PublishLinkAction onClick={() => menu.show('summary')}>
      {t('publish.dismiss')}
    </PublishLinkAction>
  )
}

function Access(props: SharePanelProps) {
  const { menu, stats } = props
  const t = useTexts('artifacts')
  const unready = useUnready(props)
  // Statistics that aren't loaded count as not asking for an address, so the notice about websites
  // stays away until they are.
  const asksForEmail = useStore(stats.state).data?.requireEmail === true
  return (
    <SharePart label={useAccessLabel(props)} action={<Dismiss menu={menu} />}>
      {unready ?? <AccessEditor {...props} />}
      {menu.draft.mode === 'website' && asksForEmail && (
        <Callout>{t('publish.websiteEmailGateNotice')}</Callout>
      )}
    </SharePart>
  )
}

/**
 * The field is controlled by the panel's state, and submitting it calls the same savePassword as
 * the footer's button.
 */
function Password(props: SharePanelProps & PasswordProps) {
  const t = useTexts('artifacts')
  return (
    <SharePart label={t('publish.changePassword')} action={<Dismiss menu={props.menu} />}>
      <RevealablePassword
        value={props.password}
        placeholder={t('publish.newPassword')}
        onChange={props.onPassword}
        onSubmit={() => void savePassword(props)}
      />
    </SharePart>
  )
}

function Versions({ menu, controller, view }: SharePanelProps) {
  const t = useTexts('artifacts')
  return (
    <SharePart label={t('publish.versionHistory')} action={<Dismiss menu={menu} />}>
      <VersionList controller={controller} state={view.state} />
      <p className="share-second">{t('publish.versionsNote')}</p>
    </SharePart>
  )
}
