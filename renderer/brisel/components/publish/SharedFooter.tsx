/*
 * Chooses the footer of the shared panel. A pending notify question comes before everything else.
 * Otherwise the stop button, absent in organization mode, stands beside one next step picked from
 * the section shown and from what has changed: save the password, apply the new access, update the
 * content, or just say that all is up to date.
 */
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button } from '../../../ui'
import { UpToDateTag } from '../common/UpToDateTag'
import { useSavedFlash } from '../common/use-saved-flash'
import { NotifyQuestion } from './NotifyQuestion'
import { PublishActionButton } from './pieces'
import { savePassword, type PasswordProps, type SharePanelProps } from './panel-props'
import './publish.css'

type FooterProps = SharePanelProps & PasswordProps

/** The one thing to do next, and the way to take it all back. */
export function SharedFooter(props: FooterProps) {
  const { view, menu, controller, onClose } = props
  const t = useTexts('artifacts')
  const { phase } = view.state
  if (menu.asked) {
    return (
      <NotifyQuestion
        added={menu.asked}
        sharing={view.sharing}
        busy={phase !== 'idle'}
        onAnswer={(notify) => void menu.answer(notify)}
      />
    )
  }
  // What it came to stands in the menu: it closes only where nothing is left to say.
  const stop = async () => {
    // A falsy result leaves the menu open.
    if (await controller.unpublish()) onClose()
  }
  return (
    <footer className="share-foot">
      {!controller.orgMode && (
        <PublishActionButton
          variant="subtle"
          busy={phase === 'unpublishing'}
          busyLabel={t('liveAppShare.stopping')}
          disabled={phase !== 'idle'}
          onClick={() => void stop()}
        >
          {t('publish.stopSharing')}
        </PublishActionButton>
      )}
      <span className="share-foot-end">
        <Next {...props} />
      </span>
    </footer>
  )
}

function Next(props: FooterProps) {
  const { view, menu, controller, followsEdits = false, password } = props
  const t = useTexts('artifacts')
  const { state, settings, accessStatus } = view
  const isBusy = state.phase !== 'idle'
  // Where the published page follows edits by itself, a modified state calls for no update.
  const isOutdated = state.modified && !followsEdits
  if (menu.shown === 'password') {
    // Spaces around the password don't count: a field of blanks gives an empty string and disables
    // saving, as does the password already in force.
    const next = password.trim()
    return (
      <PublishActionButton
        variant="primary"
        busy={state.phase === 'publishing'}
        busyLabel={t('publish.saving')}
        disabled={isBusy || !next || next === state.accessPassword}
        onClick={() => void savePassword(props)}
      >
        {t('revisionBar.save')}
      </PublishActionButton>
    )
  }
  const isAccess = menu.shown === 'access'
  // Until both the access and the settings are read, a disabled button holds the place, so no
  // draft can be applied over values not yet known. Its title explains the wait only during
  // loading.
  if (isAccess && (accessStatus !== 'ready' || settings.status !== 'ready')) {
    return (
      <Button
        variant="primary"
        size="sm"
        disabled
        title={accessStatus === 'loading' ? t('publish.loadingAccess') : undefined}
      >
        {t('publish.update')}
      </Button>
    )
  }
  // Changed access goes before outdated content. With both present the button calls menu.apply,
  // not controller.update, and waits for the phase 'publishing' instead of 'updating'. An invalid
  // draft blocks it only in this case.
  const isNewAccess = isAccess && menu.isChanged
  if (!isNewAccess && !isOutdated) return <UpToDate {...props} />
  return (
    <PublishActionButton
      variant="primary"
      busy={state.phase === (isNewAccess ? 'publishing' : 'updating')}
      busyLabel={t('status.updating')}
      disabled={isBusy || (isNewAccess && !menu.isValid)}
      onClick={isNewAccess ? menu.apply : () => void controller.update(view.approval)}
    >
      {t('publish.update')}
    </PublishActionButton>
  )
}

function UpToDate({ menu, followsEdits, stats }: SharePanelProps) {
  const t = useTexts('artifacts')
  const { trackingBusy, error } = useStore(stats.state)
  const flash = useSavedFlash(trackingBusy, error !== null)
  // The access section gets the plain tag. The others also flash the outcome of saving the
  // statistics switch, the only setting there that saves at once.
  if (menu.shown === 'access') return <UpToDateTag />
  return (
    <UpToDateTag state={flash} label={followsEdits ? t('publish.updatesAsYouEdit') : undefined} />
  )
}
