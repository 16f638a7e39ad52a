/*
 * Takes a task's repositories from readiness through commits and drafts to merged pull requests. A
 * delivery plan, loaded for the session and a version string, feeds the summary, cards, readiness
 * rows, commit part and draft form. Committing, creating drafts and confirmed acts each end in a
 * reload of the plan. A card's onAct only fills `asked`, which opens the confirm dialog.
 */
import { useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { Button, Callout, IconButton } from '../../../../ui'
import type { DeliveryPlan } from '../../../api/coding/records/review'
import type { CodingSession, DeliveryRecord } from '../../../api/coding/records/session'
import { toggleArchived } from '../../data/task-actions'
import { useKnownProjects } from '../../data/use-code-projects'
import { useLiveSession } from '../../session/live/use-code-session-live'
import { DoneLine } from '../deliver/DoneLine'
import { askAgent } from '../requests'
import { useCanChange } from '../use-can-change'
import { AutomationMenu } from './AutomationMenu'
import { CommitRepositories } from './CommitRepositories'
import { DraftForm } from './DraftForm'
import { githubAccounts, readyItems } from './drafts'
import { PullRequestCard } from './PullRequestCard'
import { PullRequestConfirm, type AskedPullRequest } from './PullRequestConfirm'
import { ReadinessList } from './ReadinessList'
import { useDeliveryPlan } from './use-delivery-plan'
import '../deliver/deliver.css'
import './delivery.css'

interface PullRequestSectionProps {
  readonly session: CodingSession
}

/** Brings the repositories of a task to GitHub. */
export function PullRequestSection({ session }: PullRequestSectionProps) {
  const t = useTexts('code')
  const { git } = useLiveSession(session.id)
  // Changes with the revision, the dirty flag or the number of deliveries, and is handed to
  // useDeliveryPlan with the session id. Revision 'abc' with changes and two deliveries gives
  // 'abc:dirty:2'. Without git the first part is empty and the second reads 'clean'.
  const version = [git?.revision, git?.dirty ? 'dirty' : 'clean', session.deliveries.length].join(
    ':',
  )
  const { value: plan, error, isLoading, reload } = useDeliveryPlan(session.id, version)
  const canChange = useCanChange(session.id)
  // Undefined when the project is not among the known ones. The accounts are then worked out from
  // an empty list of connections.
  const project = useKnownProjects().projects.find(({ id }) => id === session.project_id)
  // Each round of drafts replaces the one before, so the message speaks of the last round only.
  const [attempts, setAttempts] = useState<readonly DeliveryRecord[]>([])
  // The item as it was at the click, with the act and perhaps a thread. Null closes the dialog.
  const [asked, setAsked] = useState<AskedPullRequest | null>(null)
  const items = plan?.items ?? []
  // The section hides only when loading has ended with neither items nor an error. While it loads
  // or after it failed, the head stays, and with it the refresh button.
  if (!isLoading && items.length === 0 && !error) return null
  const accounts = githubAccounts(plan, project?.connections ?? [])
  // Narrower than `opened` below, which goes by the url alone. An opened item with another status
  // keeps its card, but locked.
  const published = items.filter(({ status }) => status === 'published')
  // What the task has changed since does not take a pull request away.
  const opened = items.filter(({ external_url: url }) => url)
  // The length is tested because `every` is true for an empty list, which would call a task
  // without pull requests merged. With two published and one merged this is false, and a missing
  // status counts as not merged.
  const isMerged =
    published.length > 0 &&
    published.every(({ pull_request_status: status }) => status?.state === 'merged')
  return (
    <section aria-label={t('draftPullRequest.sectionAriaLabel')}>
      <div className="deliver-head">
        <div className="pulls-title">
          <h3>{t('draftPullRequest.title')}</h3>
          {plan && <Summary plan={plan} isConnected={accounts.isConnected} />}
        </div>
        <AutomationMenu session={session} />
        <IconButton
          of="refresh"
          size="sm"
          iconSize={16}
          label={t('draftPullRequest.refreshAriaLabel')}
          busy={isLoading}
          onClick={reload}
        />
      </div>
      {error !== undefined && (
        <Callout variant="danger">{messageOf(error, t('draftPullRequest.loadError'))}</Callout>
      )}
      <Attempts attempts={attempts} />
      {opened.map((item) => (
        <PullRequestCard
          key={item.folder_id}
          item={item}
          isLocked={!canChange || item.status !== 'published'}
          onAskAgent={(prompt) => void askAgent(session.id, prompt).catch(() => undefined)}
          onAct={(act, threadId) => setAsked({ item, act, threadId })}
        />
      ))}
      {isMerged && (
        <div className="deliver-head">
          <DoneLine>{t('draftPullRequest.allMerged')}</DoneLine>
          <Button size="sm" disabled={!canChange} onClick={() => void toggleArchived(session)}>
            {t('draftPullRequest.archiveTask')}
          </Button>
        </div>
      )}
      {plan && <ReadinessList {...{ session, plan }} isConnected={accounts.isConnected} />}
      {plan && <CommitRepositories {...{ session, plan }} onCommitted={reload} />}
      {accounts.isConnected && readyItems(plan).length > 0 && (
        <DraftForm
          {...{ session, plan }}
          accounts={accounts.usable}
          onCreated={(created) => {
            // Kept apart from the plan, so the reload that follows does not wipe out what is said
            // of the failures.
            setAttempts(created)
            void reload()
          }}
        />
      )}
      <PullRequestConfirm
        taskId={session.id}
        asked={asked}
        plan={plan}
        onDone={reload}
        onClose={() => setAsked(null)}
      />
    </section>
  )
}

interface SummaryProps {
  readonly plan: DeliveryPlan
  readonly isConnected: boolean
}

/**
 * Sums up the plan in one phrase with a number, choosing the first that applies: published, then
 * still to resolve, then ready.
 */
function Summary({ plan, isConnected }: SummaryProps) {
  const t = useTexts('code')
  const count = (...states: readonly string[]) =>
    plan.items.filter(({ status }) => states.includes(status)).length
  const published = count('published')
  // A missing account counts as one more thing to resolve: one uncommitted repository and no
  // account make 2.
  const toResolve = count('needs_commit', 'unavailable') + (isConnected ? 0 : 1)
  // Published ones hide the rest: with one published and two uncommitted, the phrase is
  // 'published' with 1. `as const` keeps the words literal, so that the text key built from them
  // stays exact.
  const [words, total] =
    published > 0
      ? (['published', published] as const)
      : toResolve > 0
        ? (['toResolve', toResolve] as const)
        : (['ready', count('ready')] as const)
  return (
    <span className="deliver-second">
      {t(`draftPullRequest.summary.${words}`, { count: total })}
    </span>
  )
}

/** What came of the last drafts. */
function Attempts({ attempts }: { readonly attempts: readonly DeliveryRecord[] }) {
  const t = useTexts('code')
  // Records that are neither published nor failed are counted in neither number.
  const created = attempts.filter(({ status }) => status === 'published').length
  const failed = attempts.filter(({ status }) => status === 'failed')
  const words = [
    created > 0 && t('draftPullRequest.attempt.created', { count: created }),
    failed.length > 0 && t('draftPullRequest.attempt.failed', { count: failed.length }),
  ]
    .filter(Boolean)
    .join(' · ')
  // Covers the time before the first drafts, and a round in which nothing was published or failed.
  if (words === '') return null
  // Without failures one line is enough. Otherwise the same words head a warning that names each
  // failed folder with its detail.
  if (failed.length === 0) return <DoneLine>{words}</DoneLine>
  return (
    <Callout variant="warning" title={words}>
      {failed.map(({ folder_id: id, folder_name: name, detail }) => (
        <p key={id}>{[name, detail].filter(Boolean).join(': ')}</p>
      ))}
      <p>{t('draftPullRequest.attempt.failureHint')}</p>
    </Callout>
  )
}
