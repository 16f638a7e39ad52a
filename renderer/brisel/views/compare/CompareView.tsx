/*
 * Picks one of five screens for comparing two models, from what the comparePage store says and
 * from which data has arrived. The order of the checks matters: a missing offer wins over
 * everything, an open comparison over an empty list, and the form over the history. Screens move
 * on by setting comparePage, which draws this view again.
 */
import { useEffect } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { EmptyState, PixelSprite } from '../../../ui'
import { CollectionHeader } from '../../components/collection/CollectionHeader'
import { CollectionPage } from '../../components/collection/CollectionPage'
import { trackCompareViewOpened } from '../../lib/analytics/comparisons'
import { showNewTask } from '../../state/navigation'
import { settingsLoaded } from '../../state/data/settings'
import { comparePage } from '../../state/store/compare-page'
import { ComparisonDetail } from './ComparisonDetail'
import { ComparisonHistory } from './ComparisonHistory'
import { comparisons, loadComparisons } from './comparisons'
import { NewComparison } from './NewComparison'
import { useComparedModels } from './use-compared-models'
import './compare.css'

/** Gives one task to two models, and keeps what came of it. */
export function CompareView() {
  const { items, isOffered } = useStore(comparisons)
  const hasModels = useComparedModels().length > 0
  const isKnown = useStore(settingsLoaded)
  const shown = useStore(comparePage)
  useEffect(trackCompareViewOpened, [])
  const isList = shown.kind === 'list'
  // Runs on each return to the list, so the history is fresh after a visit to a comparison.
  useEffect(() => {
    if (isList) void loadComparisons()
  }, [isList])
  const toList = () => comparePage.set({ kind: 'list' })

  if (!isOffered) return <UpdateNeeded />
  // The key mounts a new detail for another id, so nothing loaded for the former one stays on
  // screen.
  if (shown.kind === 'detail') {
    return <ComparisonDetail key={shown.id} id={shown.id} onLeave={toList} />
  }
  // A list that has not arrived yet gives undefined here and does not count as empty.
  const isEmpty = items?.length === 0
  // Before the settings are known, an absence of models proves nothing, so the form shows until
  // then.
  if (isEmpty && isKnown && !hasModels) return <NoModels />
  // With an empty list there is nothing to cancel to: the list would lead straight back to this
  // form.
  if (shown.kind === 'new' || isEmpty) {
    return (
      <NewComparison
        onCancel={isEmpty ? null : toList}
        onStarted={(id) => {
          comparePage.set({ kind: 'detail', id })
          void loadComparisons()
        }}
      />
    )
  }
  return (
    <ComparisonHistory
      onNew={() => comparePage.set({ kind: 'new' })}
      onOpen={(id) => comparePage.set({ kind: 'detail', id })}
    />
  )
}

function UpdateNeeded() {
  const t = useTexts('artifacts')
  return (
    <CollectionPage name="compare">
      <CollectionHeader title={t('compare.pageTitle')} />
      <EmptyState
        icon={<PixelSprite name="wrench" size={48} />}
        title={t('compare.updateNeeded')}
        description={t(host.isWeb ? 'compare.updateNeededWeb' : 'compare.updateNeededDesktop')}
      />
    </CollectionPage>
  )
}

function NoModels() {
  const t = useTexts('app')
  const shell = useTexts('shell')
  return (
    <CollectionPage name="compare">
      <CollectionHeader title={shell('sidebar.nav.compare')} />
      <EmptyState
        icon={<PixelSprite name="vekko" size={48} />}
        title={t('compare.unavailableTitle')}
        description={t('compare.unavailableDescription')}
        action={{ label: t('common.newTask'), onClick: showNewTask }}
      />
    </CollectionPage>
  )
}
