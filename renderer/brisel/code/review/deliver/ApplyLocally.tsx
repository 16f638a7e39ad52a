/*
 * Lets the person copy a task's changes into their own folders after a confirmation, and remembers
 * that this was done. What is remembered is a fingerprint of the files at that time, compared with
 * the present one on each render. Any change of the fingerprint therefore makes the button usable
 * again, and so does choosing another task, which clears the mark.
 */
import { useMemo, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { brandProductName } from '../../../../lib/product-name'
import { Button, Tooltip } from '../../../../ui'
import { codingApi } from '../../../api/coding/client'
import type { CodeDiffFile } from '../../../api/coding/records/review'
import type { CodingSession } from '../../../api/coding/records/session'
import { codeNavigation } from '../../data/navigation'
import { runTaskAction } from '../../data/task-actions'
import { ConfirmRequest } from '../ConfirmRequest'
import { createKept } from '../kept'
import { diffFingerprint } from '../task-folders'
import { useCanChange } from '../use-can-change'
import { DoneLine } from './DoneLine'
import './deliver.css'

/** What the person's folders have of each task, until they choose another: they may take it back meanwhile. */
const applied = createKept('')

function keepWhileChosen(taskId: string, changes: string): void {
  applied.keep(taskId, changes)
  // The subscription ends itself once another task is selected. Having none selected does not
  // count, so the mark outlasts that.
  const end = codeNavigation.subscribe(() => {
    const { selectedId } = codeNavigation.get()
    if (!selectedId || selectedId === taskId) return
    // Ended before the mark is cleared, so that later navigation cannot clear a newer one through
    // this subscription.
    end()
    applied.keep(taskId, '')
  })
}

interface ApplyLocallyProps {
  readonly session: CodingSession
  readonly files: readonly CodeDiffFile[]
}

/** Copies the changes from the task's own folders to the person's. */
export function ApplyLocally({ session, files }: ApplyLocallyProps) {
  const t = useTexts('code')
  const [isAsking, setIsAsking] = useState(false)
  const [appliedChanges] = applied.useKept(session.id)
  const changes = useMemo(() => diffFingerprint(files), [files])
  const canChange = useCanChange(session.id)
  // Both sides are empty when there is no fingerprint and nothing was applied; without the first
  // test that would count as applied.
  const isApplied = changes !== '' && changes === appliedChanges
  const apply = async () => {
    // If this fails, the next line is not reached: nothing is marked, and ConfirmRequest stays
    // open with the error.
    await runTaskAction(() => codingApi.apply(session.id))
    // Marks the fingerprint of the render in which the person confirmed. Files that arrive during
    // the copying give a different one and do not pass for applied.
    keepWhileChosen(session.id, changes)
  }
  return (
    <section>
      <div className="deliver-head">
        <h3>{t('reviewPanel.applyLocally.title')}</h3>
        <Tooltip content={t('reviewPanel.applyLocally.tooltip')}>
          <Button
            size="sm"
            disabled={!canChange || files.length === 0 || isApplied}
            onClick={() => setIsAsking(true)}
          >
            {t(isApplied ? 'reviewPanel.applyLocally.applied' : 'reviewPanel.applyLocally.title')}
          </Button>
        </Tooltip>
      </div>
      {isApplied && <DoneLine>{t('reviewPanel.applyLocally.appliedNotice')}</DoneLine>}
      <ConfirmRequest
        taskId={session.id}
        open={isAsking}
        title={t('reviewPanel.applyConfirm.title')}
        message={t('reviewPanel.applyConfirm.message', {
          target: session.project_name || session.source_path || '',
          product: brandProductName(),
        })}
        confirmLabel={t('reviewPanel.applyConfirm.confirm')}
        failure={t('reviewPanel.applyConfirm.error')}
        onConfirm={apply}
        onClose={() => setIsAsking(false)}
      />
    </section>
  )
}
