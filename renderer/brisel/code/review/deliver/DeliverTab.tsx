/*
 * Lays out the delivery panel of one task from its session record, its changed files and the text
 * of the last failure. DeliverTab settles whether the task works in place and whether its changes
 * can be applied locally, and most of the sections below depend on these two answers. FolderNotes
 * asks the same helpers again for its own wording, so it needs nothing but the session. No state
 * is held here: a new session, file list or error changes the panel on the next render. The one
 * action started here is the request that Reconcile sends to the agent.
 */
import type { ReactNode } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { brandProductName } from '../../../../lib/product-name'
import { Button, Callout } from '../../../../ui'
import type { CodeDiffFile } from '../../../api/coding/records/review'
import type { CodingSession } from '../../../api/coding/records/session'
import { serverWordsOf } from '../../data/task-actions'
import { LinkedWork } from '../delivery/LinkedWork'
import { PullRequestSection } from '../delivery/PullRequestSection'
import { askAgent } from '../requests'
import {
  canApplyLocally,
  isLocal,
  offersGitOptions,
  offersPullRequests,
  sessionWorkspaces,
  worksInPlace,
} from '../task-folders'
import { useCanChange } from '../use-can-change'
import { ApplyLocally } from './ApplyLocally'
import { GitIdentityForm } from './GitIdentityForm'
import { GitOptions } from './GitOptions'
import { HandOff } from './HandOff'
import { ProjectChecks } from './ProjectChecks'
import './deliver.css'

interface DeliverTabProps {
  readonly session: CodingSession
  readonly files: readonly CodeDiffFile[]
  /** Why the last thing was not done. */
  readonly error: string
}

/**
 * The length check matters because a task without files would otherwise count as committed: `some`
 * finds nothing in an empty list, and its negation is true. With two files, one of them unstaged,
 * the result is false; it turns true once neither file has a staged or unstaged part.
 */
const isCommitted = (files: readonly CodeDiffFile[]): boolean =>
  files.length > 0 && !files.some(({ staged, unstaged }) => staged || unstaged)

/** Where the changes of a task go. */
export function DeliverTab({ session, files, error }: DeliverTabProps) {
  const t = useTexts('code')
  const isInPlace = worksInPlace(session)
  const canApply = canApplyLocally(session)
  // The conflict is known only by its wording, in any letter case. A server text such as "Handoff
  // stopped" brings up Reconcile, while one that has neither phrase leaves it away, so the pattern
  // has to follow the server's messages.
  const isConflict = /handoff stopped|conflict/i.test(serverWordsOf(error))
  return (
    <div className="deliver">
      <GitIdentityForm taskId={session.id} />
      <HandOff session={session} />
      <FolderNotes session={session} />
      {isConflict && !isInPlace && <Reconcile taskId={session.id} />}
      {session.project_id && (canApply || isInPlace) && <ProjectChecks taskId={session.id} />}
      {canApply && offersPullRequests(session) && <PullRequestSection session={session} />}
      {canApply && <ApplyLocally session={session} files={files} />}
      {(canApply || isInPlace) && offersGitOptions(session) && (
        <GitOptions taskId={session.id} isInPlace={isInPlace} isCommitted={isCommitted(files)} />
      )}
      {!canApply && !isInPlace && isLocal(session) && (
        <p className="deliver-note">{t('reviewPanel.applyLocally.nothingToApply')}</p>
      )}
      <LinkedWork session={session} />
    </div>
  )
}

/** What has to be known of the person's own folders. */
function FolderNotes({ session }: Pick<DeliverTabProps, 'session'>) {
  const t = useTexts('code')
  // The number of folders goes to the texts as `count`, so they can differ between one folder and
  // several.
  const folders = sessionWorkspaces(session)
  const isInPlace = worksInPlace(session)
  // This is the last part of a text key: the in-place note reads `reviewPanel.inPlace.body` where
  // git options are offered and `reviewPanel.inPlace.bodyWithoutGit` where they are not. Both keys
  // must exist in the texts.
  const body = offersGitOptions(session) ? 'body' : 'bodyWithoutGit'
  const product = brandProductName()
  return (
    <>
      {isInPlace && (
        <DeliverNote title={t('reviewPanel.inPlace.title', { count: folders.length })}>
          {t(`reviewPanel.inPlace.${body}`, { count: folders.length })}
        </DeliverNote>
      )}
      {folders.some(({ source_dirty: wasChanged }) => wasChanged) &&
        (isInPlace ? (
          <div>
            <Callout variant="warning" title={t('reviewPanel.sourceChanged.inPlaceTitle')}>
              {t('reviewPanel.sourceChanged.inPlaceBody')}
            </Callout>
          </div>
        ) : (
          <DeliverNote title={t('reviewPanel.sourceChanged.title')}>
            {t('reviewPanel.sourceChanged.body', { product })}
          </DeliverNote>
        ))}
    </>
  )
}

interface DeliverNoteProps {
  readonly title: string
  readonly children: ReactNode
}

/**
 * The children land inside a paragraph, so only text and inline elements fit here.
 */
const DeliverNote = ({ title, children }: DeliverNoteProps) => (
  <section>
    <h3>{title}</h3>
    <p>{children}</p>
  </section>
)

/** Tells the agent how to bring both sides together. It reads English in every language of the page. */
const CONFLICT_PROMPT =
  'Resolve the source handoff conflict inside the isolated task workspace. Inspect the current source folders read-only, preserve both the user’s source changes and the intended task changes, update only the task workspace, run the relevant checks, and report when it is ready for review. Do not modify the source folders directly.'

/**
 * Hands the conflict to the agent as an ordinary request with a fixed prompt. DeliverTab shows it
 * only for tasks that don't work in place, since the prompt relies on a workspace apart from the
 * source folders. A rejected request is swallowed in the click handler, which keeps it from
 * becoming an unhandled rejection.
 */
function Reconcile({ taskId }: { readonly taskId: string }) {
  const t = useTexts('code')
  const canChange = useCanChange(taskId)
  return (
    <section>
      <div className="deliver-head">
        <h3>{t('reviewPanel.reconcile.title')}</h3>
        <Button
          size="sm"
          disabled={!canChange}
          onClick={() => void askAgent(taskId, CONFLICT_PROMPT).catch(() => undefined)}
        >
          {t('reviewPanel.reconcile.action')}
        </Button>
      </div>
      <p>{t('reviewPanel.reconcile.body')}</p>
    </section>
  )
}
