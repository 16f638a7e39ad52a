/*
 * Works out the next record of the shell's update from the present one and an event, with no side
 * effects. The usual path runs from idle through checking, downloading and ready-to-install to
 * installing, with a stop at available in manual mode; a reconciliation then ends it as complete
 * or failed. A check made while an update waits is kept in refresh flags instead of the phase, so
 * the waiting update can still be installed. Changes are built as new objects, either cleared of
 * what belonged to one update or stripped of chosen keys.
 */
import type { ShellUpdateSnapshot, UpdateTrigger } from '../../../shared/ipc-records'

/**
 * Where an update of the shell stands. What comes too late or twice leaves the record as it is, and the
 * very same record says so.
 */
export type ShellUpdateEvent =
  | { readonly type: 'CHECK_REQUESTED'; readonly trigger: UpdateTrigger }
  | { readonly type: 'NO_UPDATE' }
  | { readonly type: 'UPDATE_FOUND'; readonly targetVersion: string }
  | { readonly type: 'DOWNLOAD_REQUESTED' }
  | {
      readonly type: 'DOWNLOAD_PROGRESS'
      readonly progress: NonNullable<ShellUpdateSnapshot['progress']>
    }
  | { readonly type: 'DOWNLOAD_COMPLETE'; readonly targetVersion: string }
  /** A look for something newer than what waits has ended. */
  | { readonly type: 'REFRESH_SETTLED' }
  | { readonly type: 'SUPERSEDED'; readonly targetVersion: string }
  | { readonly type: 'INSTALL_REQUESTED'; readonly source?: InstallSource }
  | { readonly type: 'INSTALL_ABORTED'; readonly code: string; readonly message: string }
  | {
      readonly type: 'FAILED'
      readonly code: string
      readonly recoverable: boolean
      readonly message: string
    }
  | { readonly type: 'DISABLED'; readonly reason: string }
  | { readonly type: 'RECONCILED'; readonly installed: boolean; readonly currentVersion: string }

export type InstallSource = NonNullable<ShellUpdateSnapshot['installSource']>

/** How an install that an earlier launch asked for is told, when the app came back unchanged. */
export const notAppliedMessage = (currentVersion: string, target: string | undefined): string =>
  target === undefined
    ? 'The downloaded shell update was not applied'
    : `Relaunched on ${currentVersion}; expected ${target}`

/** What belongs to one update alone. */
const clearTransient = ({
  phase,
  mode,
  channel,
  currentVersion,
  lastInstall,
}: ShellUpdateSnapshot): ShellUpdateSnapshot => ({
  phase,
  mode,
  channel,
  currentVersion,
  ...(lastInstall && { lastInstall }),
})

/**
 * Works on a shallow copy, so the record passed in stays intact. Keys are deleted, not set to
 * undefined, so they are truly absent from the result. It copies even when no key was there;
 * callers that must return the same record check first.
 */
function without<Key extends keyof ShellUpdateSnapshot>(
  now: ShellUpdateSnapshot,
  ...keys: readonly Key[]
): Omit<ShellUpdateSnapshot, Key> {
  const rest = { ...now }
  for (const key of keys) delete rest[key]
  return rest
}

export function transitionShellUpdate(
  now: ShellUpdateSnapshot,
  event: ShellUpdateEvent,
): ShellUpdateSnapshot {
  // Stands before the guard below, so it works from every phase, and a second one replaces the
  // reason.
  if (event.type === 'DISABLED')
    return { ...clearTransient(now), phase: 'disabled', disabledReason: event.reason }
  // Nothing but another DISABLED gets past this point, so a disabled record stays disabled, even
  // on RECONCILED.
  if (now.phase === 'disabled') return now
  switch (event.type) {
    case 'FAILED':
      return fail(now, event)
    case 'CHECK_REQUESTED':
      return requestCheck(now, event.trigger)
    case 'NO_UPDATE':
      return now.phase === 'checking' ? { ...clearTransient(now), phase: 'idle' } : now
    case 'UPDATE_FOUND':
      if (now.phase !== 'checking') return now
      // Clearing drops the trigger as well, so it is put back for the steps that follow. In any
      // mode but auto the record rests at available until DOWNLOAD_REQUESTED.
      return {
        ...clearTransient(now),
        phase: now.mode === 'auto' ? 'downloading' : 'available',
        targetVersion: event.targetVersion,
        ...(now.trigger && { trigger: now.trigger }),
      }
    case 'DOWNLOAD_REQUESTED':
      return now.phase === 'available' ? { ...without(now, 'progress'), phase: 'downloading' } : now
    case 'DOWNLOAD_PROGRESS':
      return now.phase === 'downloading'
        ? { ...now, progress: event.progress, bytesTransferred: true }
        : now
    case 'DOWNLOAD_COMPLETE':
      if (now.phase !== 'downloading') return now
      // The version that was downloaded replaces the one announced. The mark that bytes have come
      // is kept; only the progress goes.
      return {
        ...without(now, 'progress'),
        phase: 'ready-to-install',
        targetVersion: event.targetVersion,
      }
    case 'REFRESH_SETTLED':
      // The flag is tested first because ending a refresh makes a copy, which would look like a
      // change.
      return now.phase === 'ready-to-install' && now.refreshing ? endRefresh(now) : now
    case 'SUPERSEDED':
      return now.phase === 'ready-to-install' ? supersede(now, event.targetVersion) : now
    case 'INSTALL_REQUESTED':
      if (now.phase !== 'ready-to-install') return now
      // A failure left by an aborted install is cleared here. The refresh ends too, and if it
      // settles later, the changed phase makes that event do nothing.
      return {
        ...withoutFailure(endRefresh(now)),
        phase: 'installing',
        installSource: event.source ?? 'user',
      }
    case 'INSTALL_ABORTED':
      if (now.phase !== 'installing') return now
      // Back to waiting with the error attached, so the same update can be asked for again. The
      // install source stays until the next request overwrites it.
      return {
        ...now,
        phase: 'ready-to-install',
        recoverable: true,
        errorCode: event.code,
        errorMessage: event.message,
      }
    case 'RECONCILED':
      return reconcile(now, event)
  }
}

const endRefresh = (now: ShellUpdateSnapshot): ShellUpdateSnapshot =>
  without(now, 'refreshing', 'refreshTrigger')

const withoutFailure = (now: ShellUpdateSnapshot): ShellUpdateSnapshot =>
  without(now, 'recoverable', 'errorCode', 'errorMessage')

function fail(
  now: ShellUpdateSnapshot,
  failure: { readonly code: string; readonly recoverable: boolean; readonly message: string },
): ShellUpdateSnapshot {
  // A late failure must not undo an update that has been completed.
  if (now.phase === 'complete') return now
  // What waits is sound, whatever became of the look for something newer.
  if (now.phase === 'ready-to-install' && now.refreshing) return endRefresh(now)
  // Target version and trigger stay, so the failed record still tells which update it was.
  return {
    ...without(now, 'progress'),
    phase: 'failed',
    recoverable: failure.recoverable,
    errorCode: failure.code,
    errorMessage: failure.message,
  }
}

function requestCheck(now: ShellUpdateSnapshot, trigger: UpdateTrigger): ShellUpdateSnapshot {
  switch (now.phase) {
    case 'ready-to-install':
      // A second request during a refresh changes nothing, so the first trigger is kept.
      return now.refreshing ? now : { ...now, refreshing: true, refreshTrigger: trigger }
    case 'checking':
    case 'downloading':
    case 'installing':
    case 'disabled':
      return now
    case 'failed':
      // Only an explicit false blocks a new check; a failure with no verdict may be tried again.
      if (now.recoverable === false) return now
      break
    case 'idle':
    case 'available':
    case 'complete':
  }
  // Forgets the last target and error, also for an update that was found but never downloaded.
  return { ...clearTransient(now), phase: 'checking', trigger }
}

/** That bytes have come in this launch stays true: the start may then leave the install to the person. */
function supersede(now: ShellUpdateSnapshot, targetVersion: string): ShellUpdateSnapshot {
  // The newer version came from the refresh, so its trigger wins: an update begun at 'boot' and
  // superseded by a 'periodic' check goes on as 'periodic'.
  const trigger = now.refreshTrigger ?? now.trigger
  // Goes to downloading whatever the mode, without a stop at available.
  return {
    ...without(withoutFailure(endRefresh(now)), 'progress'),
    phase: 'downloading',
    targetVersion,
    ...(trigger && { trigger }),
  }
}

function reconcile(
  now: ShellUpdateSnapshot,
  { installed, currentVersion }: { readonly installed: boolean; readonly currentVersion: string },
): ShellUpdateSnapshot {
  // The version comes after the spread, or the cleared record would bring back the old one.
  if (installed) return { ...clearTransient(now), phase: 'complete', currentVersion }
  // The target is kept and named in the message: on '1' with target '2' it reads "Relaunched on 1;
  // expected 2".
  return {
    ...without(now, 'progress'),
    phase: 'failed',
    currentVersion,
    recoverable: true,
    errorCode: 'install-not-applied',
    errorMessage: notAppliedMessage(currentVersion, now.targetVersion),
  }
}
