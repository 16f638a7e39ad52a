/*
 * Shows the review of one task in two tabs, one for its changed files and one for delivering them.
 * The diff comes from the live session and goes whole to the first tab, but only as far as
 * isDelivered lets it through to the second. Errors of task actions and of a delivery appear above
 * both tabs, while an error of loading the diff stays within the first.
 */
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Callout, Spinner, Tabs, TabsList, TabsPanel, TabsTab } from '../../../ui'
import type { CodingSession } from '../../api/coding/records/session'
import { useCodeTaskActions } from '../data/task-actions'
import { useFreshChanges, useLiveSession } from '../session/live/use-code-session-live'
import { PanelHead } from '../places/PanelHead'
import { ChangesTab } from './changes/ChangesTab'
import { DeliverTab } from './deliver/DeliverTab'
import { deliveryErrors } from './delivery/delivery-errors'
import { createKept } from './kept'
import { isDelivered } from './task-folders'
import './changes/changes.css'
import './review.css'

/**
 * The tab component's value is looked up in this list, which narrows its type; a value that is not
 * in it leads to 'changes'.
 */
const TABS = ['changes', 'deliver'] as const
/**
 * Lives outside the component and is read by session id, so each task has its own chosen tab.
 */
const tabs = createKept<(typeof TABS)[number]>('changes')

interface ReviewPanelProps {
  readonly session: CodingSession
}

/** What a task has changed, and where that goes. */
export function ReviewPanel({ session }: ReviewPanelProps) {
  const t = useTexts('code')
  const [tab, setTab] = tabs.useKept(session.id)
  // A known diff and an error can be there together, and then both are shown. The spinner is for
  // the time when there is neither.
  const { diff, isDiffKnown, diffError } = useLiveSession(session.id)
  useFreshChanges()
  const stuck = useStore(deliveryErrors)[session.id] ?? ''
  // An action's error goes before that of the delivery; the second shows only while the first is
  // empty.
  const error = useCodeTaskActions().error || stuck
  // The changes stay mounted behind the other tab, so opened files and picked lines outlast a
  // switch. The delivery tab has no keepMounted. The count on the first tab is that of the whole
  // diff, including files that are not delivered.
  return (
    <section className="review" aria-label={t('reviewPanel.ariaLabel')}>
      <PanelHead
        of="review"
        title={t('reviewPanel.title')}
        about={t('reviewPanel.eyebrow')}
        closeLabel={t('reviewPanel.closeAriaLabel')}
      />
      <Tabs
        className="review-tabs"
        value={tab}
        onValueChange={(next) => setTab(TABS.find((one) => one === next) ?? 'changes')}
      >
        <TabsList aria-label={t('reviewPanel.tabsAriaLabel')}>
          <TabsTab value="changes">
            {t('reviewPanel.tabs.changes')}{' '}
            {isDiffKnown && <span className="review-count num">{diff.length}</span>}
          </TabsTab>
          <TabsTab value="deliver">{t('reviewPanel.tabs.deliver')}</TabsTab>
        </TabsList>
        {error && (
          <Callout variant="danger" className="review-error">
            {error}
          </Callout>
        )}
        <TabsPanel value="changes" keepMounted className="review-body">
          {diffError && (
            <Callout
              variant="danger"
              className="review-error"
              title={t('reviewPanel.summary.failed')}
            >
              {diffError}
            </Callout>
          )}
          {isDiffKnown && <ChangesTab session={session} files={diff} />}
          {!isDiffKnown && !diffError && (
            <p className="review-summary">
              <Spinner /> {t('reviewPanel.summary.loading')}
            </p>
          )}
        </TabsPanel>
        <TabsPanel value="deliver" className="review-body">
          <DeliverTab session={session} files={diff.filter(isDelivered)} error={error} />
        </TabsPanel>
      </Tabs>
    </section>
  )
}
