import { useEffect, useEffectEvent } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { SIDE_PANEL_ID } from '../../../components/common/ModeRail'
import { StatsPanel } from '../../../components/stats/StatsPanel'
import { trackArtifactStatsOpened } from '../../../lib/analytics'
import { artifactUuid } from '../../../lib/artifacts/artifact-keys'
import { useSession } from '../session'
import '../../../components/common/mode-rail.css'

export function StatsLayer() {
  const t = useTexts('artifacts')
  const { opened, stats, publication, layers } = useSession()
  const { data } = useStore(stats.state)
  const shared = useStore(publication.state)
  const note = useEffectEvent(() => {
    trackArtifactStatsOpened({
      artifactId: artifactUuid(opened.artifact) || opened.artifact.id,
      accessMode: shared.accessLoaded ? shared.accessMode : null,
      hasViews: data?.hasViews,
    })
  })
  const isLoaded = data !== null
  useEffect(() => {
    if (isLoaded) note()
  }, [isLoaded])
  return (
    <aside id={SIDE_PANEL_ID} className="artifact-side-panel" aria-label={t('layers.stats')}>
      <StatsPanel stats={stats} publication={shared} onClose={() => layers.toggle('stats')} />
    </aside>
  )
}
