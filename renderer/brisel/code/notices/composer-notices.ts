/** What stands above the composer of a coding task, the most pressing first. */
import { sharedTranslator } from '../../../lib/i18n'
import type { CodingSession } from '../../api/coding/records/session'
import { isRecoverable, taskNeverStarted } from '../../lib/code-tasks/run-state'
import { isCodeTaskActive } from '../../lib/code-tasks/status'
import type { ComposerNotice } from './composer-notice'
import { composerFailureNotice, failureDetail, type NoticeFacts } from './failure-notice'

/**
 * The order of this list is the ranking: useNoticeRotation shows the first one that isn't
 * dismissed, unless the person went on to another. Each builder returns null when it has nothing
 * to say. A task that lacked credits and never started gives 'failure:insufficient_credits' and
 * then 'recovery:not-started'.
 */
export function composerNotices(facts: NoticeFacts): readonly ComposerNotice[] {
  const { session, error } = facts
  const { workspace_warning: warning, workspace_kind: kind } = session
  // A warning with the same text as the error would be said twice, so the error alone speaks then.
  const isWarned = kind !== 'direct_folder' && warning !== error
  return [
    composerFailureNotice(facts),
    recoveryNotice(facts),
    workspaceReleaseNotice(session),
    messageNotice('error', error),
    messageNotice('workspace', isWarned ? (warning ?? '') : ''),
    writesHeldNotice(session),
    queueNotice(session),
  ].filter((notice) => notice !== null)
}

function recoveryNotice(facts: NoticeFacts): ComposerNotice | null {
  const { session, isReopening } = facts
  if (!isRecoverable(session) || isCodeTaskActive(session.status)) return null
  const t = sharedTranslator('code')
  // Checked before the failure notice is, so a task that never started can show both. It offers no
  // reopening.
  if (taskNeverStarted(session)) {
    return {
      key: 'recovery:not-started',
      tone: 'danger',
      icon: 'warning',
      title: t('composerNotices.notStarted.title'),
      body: t('composerNotices.notStarted.body'),
      detail: failureDetail(facts),
    }
  }
  // A failure with a row of its own already explains the stop, so "paused" would only repeat it.
  // During a reopening composerFailureNotice returns null, which is why the branch below can still
  // be reached.
  if (composerFailureNotice(facts)) return null
  if (isReopening || session.run_status === 'recovering') {
    return {
      key: 'recovery:reopening',
      tone: 'neutral',
      icon: 'refresh',
      title: t('composerNotices.reopening.title'),
      body: t('composerNotices.reopening.body'),
      reopen: true,
      reopening: true,
    }
  }
  // Changes the body alone. The key stays the same when the computer goes offline or comes back,
  // so Lip keeps its details open.
  const isOffline = session.computer_status === 'offline'
  return {
    key: 'recovery:paused',
    tone: 'warning',
    icon: 'refresh',
    title: t('composerNotices.paused.title'),
    body: t(`composerNotices.paused.${isOffline ? 'offlineBody' : 'interruptedBody'}`),
    detail: failureDetail(facts),
    reopen: true,
  }
}

function workspaceReleaseNotice(session: CodingSession): ComposerNotice | null {
  const t = sharedTranslator('code')
  const { workspace_restore_error: error, workspace_released_at: releasedAt } = session
  const keptFor = session.archived && session.workspace_kept_reason
  // A failed restore outranks the two milder notices below and, unlike them, can't be dismissed.
  if (error) {
    return {
      key: `release-error:${error}`,
      tone: 'danger',
      icon: 'warning',
      title: t('composerNotices.restoreError.title'),
      // The text ends the sentence by itself.
      body: t('composerNotices.restoreError.body', { error: error.replace(/[.。]\s*$/, '') }),
    }
  }
  // The const assertion keeps the literal types, without which the tone and icon would widen to
  // string and not fit ComposerNotice.
  const warning = { tone: 'warning', icon: 'warning', dismissible: true } as const
  // The time is part of the key, so a later release shows even if an earlier one was dismissed.
  if (releasedAt) {
    return { ...warning, key: `released:${releasedAt}`, body: t('composerNotices.released.body') }
  }
  if (!keptFor) return null
  const body = t('composerNotices.kept.body', { reason: keptFor })
  return { ...warning, key: `kept:${keptFor}`, body }
}

/**
 * The text is part of the key, so a dismissal covers just this message and a different one speaks
 * again. Empty text means that there is nothing to say.
 */
const messageNotice = (kind: 'error' | 'workspace', text: string): ComposerNotice | null =>
  text === ''
    ? null
    : {
        key: `${kind}:${text}`,
        tone: kind === 'error' ? 'danger' : 'warning',
        icon: 'warning',
        body: text,
        dismissible: true,
      }

/**
 * Just an explicit false counts as held; a missing value gives no notice. The button is disabled
 * while the task is active.
 */
const writesHeldNotice = (session: CodingSession): ComposerNotice | null =>
  session.writes_allowed !== false || session.permission_mode === 'full_access'
    ? null
    : {
        key: 'writes-held',
        tone: 'warning',
        icon: 'warning',
        body: sharedTranslator('code')('composerNotices.writesHeld.body'),
        allowWrites: true,
        actionDisabled: isCodeTaskActive(session.status),
        dismissible: true,
      }

/**
 * Carries no words of its own, just the queue flag.
 */
const queueNotice = ({ queued_instructions: queued }: CodingSession): ComposerNotice | null =>
  queued.length > 0 ? { key: 'queue', tone: 'neutral', icon: 'clock', queue: true } : null
