/*
 * Lists live apps that others have shared, each with a button to duplicate it into the general
 * project. SharedApps decides whether there is anything to offer, and Apps then watches the store
 * and draws the section.
 */
import { useEffect } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Icon } from '../../../ui'
import { CollectionSection } from '../../components/collection/CollectionSection'
import { ListItem } from '../../components/collection/items'
import { SharedLiveAppButton } from '../../components/rail/SharedLiveAppsSection'
import { sharedLiveAppLine } from '../../lib/artifacts/live-apps'
import { useLiveAppsEnabled } from '../../lib/feature-flags'
import { ownProjectNamed } from '../../lib/projects'
import { sharedLiveApps, watchLiveApps } from '../../state/data/live-apps'
import { projects } from '../../state/store/projects'
import './artifacts.css'

/** Apps of others, which this person may duplicate into their general project. */
export function SharedApps() {
  const general = ownProjectNamed('general', useStore(projects))
  // The hook has to stay on the left of &&, where it runs on each render. Apps is a component of
  // its own so that watching starts only when live apps are enabled and the general project has an
  // id to copy into.
  return useLiveAppsEnabled() && general?.id ? <Apps projectId={general.id} /> : null
}

function Apps({ projectId }: { readonly projectId: string }) {
  const t = useTexts('artifacts')
  const p = useTexts('projects')
  const s = useTexts('shell')
  const { apps, isFailed } = useStore(sharedLiveApps)
  // What watchLiveApps returns serves as the cleanup when the section goes away.
  useEffect(watchLiveApps, [])
  // A failure is shown even without apps. If apps are there as well, the message stands above
  // them.
  if (apps.length === 0 && !isFailed) return null
  return (
    <CollectionSection title={p('messages.liveAppSharing.sharedWithYouLabel')}>
      {isFailed && <p className="artifacts-failed">{s('rail.shared.loadFailed')}</p>}
      {apps.map((app) => (
        <ListItem
          key={app.shareId}
          leading={<Icon of="globe" />}
          title={app.name}
          description={sharedLiveAppLine(app)}
          meta={
            <SharedLiveAppButton
              app={app}
              projectId={projectId}
              note={p('messages.liveAppSharing.copyGoesToGeneral')}
              doneText={t('artifactsView.duplicated')}
            />
          }
        />
      ))}
    </CollectionSection>
  )
}
