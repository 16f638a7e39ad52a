/** What a person does with an artifact's link: shares it, brings it up to date, takes it back. */
import { textOf } from '../../../../shared/json'
import { formatSentences, sharedTranslator } from '../../../lib/i18n'
import type { Readable } from '../../../lib/store'
import type { Approval } from '../../api/publishing/publishing'
import { trackArtifactPublished } from '../../lib/analytics'
import type { ArtifactAccessPayload } from '../../lib/sharing/access-form'
import { shareStateFingerprint, UNKNOWN_SHARE_STATE } from '../../lib/sharing/fingerprint'
import { knownTeams } from '../people/teams'
import { publishedState, type PublishPhase, type PublishState } from './publication'
import type { PublishRequests } from './publish-requests'
import {
  codeOf,
  linkLeftLiveNotice,
  pendingIn,
  publishErrorText,
  refusalReason,
  publishFailureText,
  publishNotices,
  said,
} from './publish-texts'
import {
  logAccessChange,
  logAccessChangeFailed,
  logUnpublish,
  type ShareEntry,
} from './share-events'

/** One change at a time. A failure leaves everything else as it was. */
export type Attempt = (
  phase: PublishPhase,
  act: () => Promise<Partial<PublishState>>,
  failed: (error: unknown) => Partial<PublishState>,
) => Promise<boolean>

/** Who can open it from now on. It may be made from who can open it now, also by what somebody changed elsewhere. */
export type NextAccess = ArtifactAccessPayload | ((now: PublishState) => ArtifactAccessPayload)

/**
 * The state is merely readable here: changes go back as the result of an attempt, which merges
 * them and returns the phase to idle.
 */
interface ShareActsOptions {
  readonly about: ShareEntry
  /** Null where nothing can be shared. */
  readonly requests: PublishRequests | null
  readonly state: Readable<PublishState>
  readonly attempt: Attempt
  /** Fails where the server doesn't tell who can open it. */
  readonly readNow: () => Promise<PublishState>
}

/**
 * Other failures give an empty patch, so that they leave the list of pending connections as it is.
 */
const needsApproval = (error: unknown): Partial<PublishState> =>
  codeOf(error) === 'datasource_approval_required' ? { pendingDatasources: pendingIn(error) } : {}

export function createShareActs({ about, requests, state, ...given }: ShareActsOptions) {
  const t = sharedTranslator('artifacts')
  const { attempt, readNow } = given
  const own = requests?.own
  // With an address but unconfirmed access, the fields may be outdated, so the figures get the
  // unknown state. Without an address the fields are used as they are.
  const fingerprint = () => {
    const { publishedUrl, accessLoaded } = state.get()
    return publishedUrl && !accessLoaded
      ? UNKNOWN_SHARE_STATE
      : shareStateFingerprint(state.get(), knownTeams())
  }

  const publish = async (next: NextAccess, approval: Approval = {}): Promise<boolean> => {
    if (!requests) return false
    // Taken before the attempt, whose result replaces the access fields.
    const before = fingerprint()
    const isFirst = !state.get().publishedUrl
    return attempt(
      'publishing',
      async () => {
        // For a page that is already shared, a function gets what the server says now, so changes
        // made elsewhere are taken into account. If that reading fails, nothing is sent. A first
        // share has nothing to read and uses the state at hand.
        const access =
          typeof next === 'function' ? next(isFirst ? state.get() : await readNow()) : next
        const answer = await requests.publish(access, approval)
        // An answer without an address counts as a failure, although the request went through; the
        // attempt then asks the server how things stand.
        if (!textOf(answer['url'])) throw new Error(t('publish.errors.noUrl'))
        const now = publishedState(answer, access, state.get())
        // Made from `now` directly, because the state still holds the old access until the attempt
        // merges the result.
        const after = shareStateFingerprint(now, knownTeams())
        if (isFirst) {
          const id = textOf(answer['report_id']) || textOf(answer['reportId']) || about.artifact.id
          trackArtifactPublished(id, now.accessMode)
        }
        logAccessChange(about, { before, after, reportId: now.reportId, access })
        return { ...now, notice: formatSentences(publishNotices(answer)) }
      },
      (error) => {
        logAccessChangeFailed(about, refusalReason(error))
        return { ...needsApproval(error), error: publishErrorText(error) }
      },
    )
  }

  // The approval comes from the caller alone. Without one an empty object is sent on, even if the
  // state lists pending connections.
  const update = async (approval: Approval = {}): Promise<boolean> => {
    if (!requests) return false
    return attempt(
      'updating',
      async () => {
        const answer = await requests.update(approval)
        // The access fields are absent because an update leaves them alone. An answer without
        // `url` keeps the known address.
        return {
          modified: false,
          notice: formatSentences(publishNotices(answer)),
          pendingDatasources: [],
          linkOwnerRecorded: true,
          publishedUrl: textOf(answer['url']) || state.get().publishedUrl,
        }
      },
      (error) => ({
        ...needsApproval(error),
        error:
          publishFailureText(error) || t('publish.errors.updateFailed', { message: said(error) }),
      }),
    )
  }

  const unpublish = async (): Promise<boolean> => {
    if (!own) return false
    const before = fingerprint()
    const isDone = await attempt(
      'unpublishing',
      async () => {
        const notice = linkLeftLiveNotice(await own.unpublish())
        logUnpublish(about, before, notice !== '')
        // The address is emptied even if a notice says that a link still opens; the notice carries
        // that link.
        return { notice, publishedUrl: '', reportId: '', linkOwnerRecorded: null, versions: [] }
      },
      (error) => ({ error: t('publish.errors.stopFailed', { message: said(error) }) }),
    )
    // A finished attempt is not enough. With `takenDown: false` and a `liveLink`, the attempt
    // gives true, but the notice is filled and the result is false.
    return isDone && state.get().notice === ''
  }

  return { publish, update, unpublish }
}
