/*
 * Loads one comparison by its id and hands it to the page that draws it. Until it arrives, a
 * loading screen or the error stands in its place, and the menu with the delete action is held
 * back. The page below can replace the comparison with a changed one or ask for a reload; leaving
 * and a finished deletion both go through onLeave.
 */
import { useCallback, useEffect, useState, type ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { Callout } from '../../../ui'
import { deleteComparison, fetchComparison } from '../../api/comparisons'
import { CollectionHeader } from '../../components/collection/CollectionHeader'
import { MoreActionsMenu } from '../../components/collection/MoreActionsMenu'
import { ScreenLoading } from '../../components/shell/screen-states'
import { readComparison, type Comparison } from '../../lib/comparisons/comparison'
import { confirm } from '../../state/dialogs'
import { ComparisonPage } from './ComparisonPage'
import './compare.css'

interface ComparisonDetailProps {
  readonly id: string
  /** Back to the list. */
  readonly onLeave: () => void
}

/** One comparison: what both models answered, which was better, and how it goes on. */
export function ComparisonDetail({ id, onLeave }: ComparisonDetailProps) {
  const t = useTexts('artifacts')
  const [comparison, setComparison] = useState<Comparison | null>(null)
  // Drawn only while there is no comparison, so a failed reload leaves the loaded page standing.
  const [error, setError] = useState('')
  // A failed fetch ends in the error state and does not reject, so whoever waits for a reload goes
  // on either way. It keeps its identity until the id or the texts change, and the effect below
  // relies on that to load once per id.
  const reload = useCallback(
    () =>
      fetchComparison(id).then(
        (record) => setComparison(readComparison(record)),
        (failure: unknown) => setError(messageOf(failure, t('compare.loadOneFailed'))),
      ),
    [id, t],
  )
  useEffect(() => void reload(), [reload])
  return (
    <div className="versus-page">
      <CollectionHeader
        onBack={onLeave}
        backLabel={t('compare.historyTitle')}
        current={comparison ? undefined : t('compare.comparison')}
        actions={comparison && <Actions id={id} onDeleted={onLeave} />}
      />
      {comparison ? (
        <ComparisonPage comparison={comparison} onChange={setComparison} onReload={reload} />
      ) : (
        <Waiting error={error} />
      )}
    </div>
  )
}

/**
 * An empty error means that the answer is still awaited.
 */
const Waiting = ({ error }: { readonly error: string }): ReactNode =>
  error ? (
    <Callout variant="danger" className="versus-error">
      {error}
    </Callout>
  ) : (
    <ScreenLoading />
  )

interface ActionsProps {
  readonly id: string
  readonly onDeleted: () => void
}

function Actions({ id, onDeleted }: ActionsProps) {
  const t = useTexts('artifacts')
  const ask = async () => {
    const isDeleted = await confirm({
      title: t('compare.deleteTitle'),
      message: t('compare.deleteMessage'),
      confirmLabel: t('common.delete'),
      destructive: true,
      // The request is handed to the dialog along with the text for its failure, so this component
      // catches nothing itself.
      act: () => deleteComparison(id),
      failedText: t('compare.deleteFailed'),
    })
    // Leaves only after a confirmed deletion; otherwise the comparison stays open.
    if (isDeleted) onDeleted()
  }
  return (
    <MoreActionsMenu
      label={t('compare.actions')}
      items={() => [
        { label: t('compare.deleteComparison'), danger: true, onClick: () => void ask() },
      ]}
    />
  )
}
