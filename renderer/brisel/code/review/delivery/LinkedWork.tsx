/*
 * Lists the sources a task is linked to, each with the last delivery made to it and buttons to
 * post an update or complete the issue. LinkedWork holds the state for all rows: which form is
 * open, and which source is waiting for a yes. The rows only report clicks upwards. Updates are
 * sent by UpdateForm, which reports back through onPosted, while completing goes through a single
 * confirm dialog that stands beside the rows.
 */
import { useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useLast } from '../../../../lib/use-last'
import { Button } from '../../../../ui'
import { codingApi } from '../../../api/coding/client'
import type {
  CodingSession,
  DeliveryRecord,
  SourceContext,
} from '../../../api/coding/records/session'
import { runTaskAction } from '../../data/task-actions'
import { providerLabel, sourceContextLabel } from '../../links/work-links'
import { ConfirmRequest } from '../ConfirmRequest'
import { useCanChange } from '../use-can-change'
import { hasFinalResult, isOpenIssue, latestDelivery } from './linked-items'
import { SafeExternalLink } from './SafeExternalLink'
import { dayAndTime } from './times'
import { UpdateForm } from './UpdateForm'
import '../deliver/deliver.css'
import './delivery.css'

interface LinkedWorkProps {
  readonly session: CodingSession
}

/** Tells the issues that a task is about what came of it. */
export function LinkedWork({ session }: LinkedWorkProps) {
  const t = useTexts('code')
  // One url for the whole list, so opening a second form closes the first. Null means that no form
  // is open.
  const [openUrl, setOpenUrl] = useState<string | null>(null)
  // Setting this only opens the question. The request goes out from the dialog's onConfirm.
  const [asked, setAsked] = useState<SourceContext | null>(null)
  // Stays below the hooks, because React needs them to run in the same order on every render.
  if (session.source_contexts.length === 0) return null
  return (
    <section aria-label={t('sourceUpdate.ariaLabel')}>
      <h3>{t('sourceUpdate.title')}</h3>
      {session.source_contexts.map((item) => (
        <LinkedItem
          key={item.url}
          session={session}
          item={item}
          isOpen={openUrl === item.url}
          onToggle={() => setOpenUrl(openUrl === item.url ? null : item.url)}
          onPosted={() => setOpenUrl(null)}
          onComplete={() => setAsked(item)}
        />
      ))}
      <CompleteConfirm taskId={session.id} asked={asked} onClose={() => setAsked(null)} />
    </section>
  )
}

interface LinkedItemProps extends LinkedWorkProps {
  readonly item: SourceContext
  readonly isOpen: boolean
  readonly onToggle: () => void
  readonly onPosted: () => void
  readonly onComplete: () => void
}

function LinkedItem(props: LinkedItemProps) {
  const { session, item, isOpen, onToggle, onPosted, onComplete } = props
  const t = useTexts('code')
  // Without this right the buttons are disabled, except that an open form can still be cancelled.
  const canChange = useCanChange(session.id)
  const { deliveries } = session
  const latest = latestDelivery(deliveries, item)
  // Both tests read the delivery records, so the button can come and go as the session brings new
  // ones. While it shows, the post button turns subtle and leaves the emphasis to this one.
  const canComplete = isOpenIssue(deliveries, item) && hasFinalResult(deliveries, item)
  // Nothing sent yet and a last attempt that was not published both read as a first update. Only a
  // published one makes the button offer another.
  const toggleWords =
    latest?.status === 'published' ? 'sourceUpdate.postAnother' : 'sourceUpdate.postUpdate'
  return (
    <>
      <div className="linked-item">
        <SafeExternalLink to={item.url} className="cut">
          {providerLabel(item.provider)} {sourceContextLabel(item)}
          {item.title && ` · ${item.title}`}
        </SafeExternalLink>
        {latest && <Receipt delivery={latest} />}
        <div className="linked-buttons">
          <Button
            size="sm"
            variant={isOpen || canComplete ? 'subtle' : 'default'}
            disabled={!canChange && !isOpen}
            aria-expanded={isOpen}
            onClick={onToggle}
          >
            {t(isOpen ? 'sourceUpdate.cancel' : toggleWords)}
          </Button>
          {canComplete && (
            <Button size="sm" disabled={!canChange} onClick={onComplete}>
              {t('sourceUpdate.completeIssue')}
            </Button>
          )}
        </div>
      </div>
      {isOpen && <UpdateForm taskId={session.id} item={item} onPosted={onPosted} />}
    </>
  )
}

/** What the service heard last. */
function Receipt({ delivery }: { readonly delivery: DeliveryRecord }) {
  const t = useTexts('code')
  const { status, action, external_url: url, created_at: time, detail } = delivery
  // Counts only for a published delivery. Any other status reads as needing attention, whatever
  // the action was: 'complete_source' with 'failed' does not say completed.
  const done = action === 'complete_source' ? 'completed' : 'posted'
  return (
    <p className="linked-receipt">
      <SafeExternalLink to={url}>
        {t(`sourceUpdate.${status === 'published' ? done : 'needsAttention'}`)}
      </SafeExternalLink>
      {[dayAndTime(time), detail].filter(Boolean).map((words) => ` · ${words}`)}
    </p>
  )
}

interface CompleteConfirmProps {
  readonly taskId: string
  readonly asked: SourceContext | null
  readonly onClose: () => void
}

/**
 * Asks before an issue is completed. `asked` decides whether the dialog is open, while its words
 * come from `shown`, so that closing does not take the target out of the title.
 */
function CompleteConfirm({ taskId, asked, onClose }: CompleteConfirmProps) {
  const t = useTexts('code')
  const shown = useLast(asked)
  // Nothing has been asked yet, so there is no source to name.
  if (!shown) return null
  const complete = () => {
    const { provider, url, connection_name } = shown
    // `as const` keeps 'complete' as a literal type. Without it the action would widen to string.
    const request = { provider, target_url: url, connection_name, action: 'complete' } as const
    // The confirmation is added here because this runs only from onConfirm, after the person has
    // agreed.
    const send = () => codingApi.completeSource(taskId, { ...request, confirmed: true })
    return runTaskAction(send, { reloadsList: true, keepsFiles: true })
  }
  return (
    <ConfirmRequest
      taskId={taskId}
      open={asked !== null}
      title={t('sourceUpdate.completeConfirm.title', { target: sourceContextLabel(shown) })}
      message={t(
        shown.provider === 'linear'
          ? 'sourceUpdate.completeConfirm.linearMessage'
          : 'sourceUpdate.completeConfirm.githubMessage',
      )}
      confirmLabel={t('sourceUpdate.completeConfirm.confirm')}
      onConfirm={complete}
      onClose={onClose}
    />
  )
}
