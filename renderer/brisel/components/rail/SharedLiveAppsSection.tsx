import { useEffect } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button, Icon } from '../../../ui'
import {
  duplicateDisclaimer,
  duplicateTitle,
  sharedLiveAppLine,
  type SharedLiveApp,
} from '../../lib/artifacts/live-apps'
import { duplicateSharedApp, sharedLiveApps, watchLiveApps } from '../../state/data/live-apps'
import { confirm } from '../../state/dialogs'
import { notify } from '../../state/store/toasts'
import { RailCard } from './RailCard'
import './rail.css'

interface SharedLiveAppsSectionProps {
  /** Where a copy goes. */
  readonly projectId: string
}

/** Apps of other members, for this person to duplicate. */
export function SharedLiveAppsSection({ projectId }: SharedLiveAppsSectionProps) {
  const t = useTexts('shell')
  const p = useTexts('projects')
  const { apps, isFailed } = useStore(sharedLiveApps)
  useEffect(watchLiveApps, [])
  if (apps.length === 0 && !isFailed) return null
  return (
    <RailCard title={p('messages.liveAppSharing.sharedWithYouLabel')}>
      {isFailed && <p className="rail-error">{t('rail.shared.loadFailed')}</p>}
      {apps.map((app) => (
        <div key={app.shareId} className="rail-row" title={app.description}>
          <Icon of="globe" />
          <div className="grow">
            <div className="cut">{app.name}</div>
            <p>{sharedLiveAppLine(app)}</p>
          </div>
          <SharedLiveAppButton app={app} projectId={projectId} />
        </div>
      ))}
    </RailCard>
  )
}

interface SharedLiveAppButtonProps extends SharedLiveAppsSectionProps {
  readonly app: SharedLiveApp
  /** Where the copy goes, for those who see no project around it. */
  readonly note?: string
  readonly doneText?: string
}

export function SharedLiveAppButton(props: SharedLiveAppButtonProps) {
  const { app, projectId, note, doneText } = props
  const t = useTexts('shell')
  const { name } = app
  if (app.yourCopy) {
    return (
      <Button
        size="xs"
        disabled
        focusableWhenDisabled
        title={t('rail.shared.haveCopyTitle')}
        aria-label={t('rail.shared.haveCopyAriaLabel', { name })}
      >
        {t('rail.shared.duplicated')}
      </Button>
    )
  }
  const duplicate = async () => {
    const isDone = await confirm({
      title: duplicateTitle(app),
      message: duplicateDisclaimer(app),
      note,
      confirmLabel: t('rail.shared.duplicate'),
      busyLabel: t('rail.shared.duplicating'),
      cancelLabel: t('common.cancel'),
      act: () => duplicateSharedApp(app, projectId),
    })
    if (isDone) notify({ type: 'success', title: doneText ?? t('rail.shared.duplicatedToast') })
  }
  return (
    <Button
      size="xs"
      aria-label={t('rail.shared.duplicateAriaLabel', { name })}
      onClick={() => void duplicate()}
    >
      {t('rail.shared.duplicate')}
    </Button>
  )
}
