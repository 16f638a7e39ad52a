import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { StatsPanel } from '../../../components/stats/StatsPanel'
import { SIDE_PANEL_ID } from '../../../components/common/ModeRail'
import { useSession } from '../session'
import '../../../components/common/mode-rail.css'

export function StatsLayer() {
  const t = useTexts('artifacts')
  const { stats, publication, layers } = useSession()
  return (
    <aside id={SIDE_PANEL_ID} className="artifact-side-panel" aria-label={t('layers.stats')}>
      <StatsPanel
        stats={stats}
        publication={useStore(publication.state)}
        onClose={() => layers.toggle('stats')}
      />
    </aside>
  )
}
