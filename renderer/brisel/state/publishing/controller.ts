/** One artifact's publication while something shows it: what the server last confirmed, and changes. */
import { sharedTranslator } from '../../../lib/i18n'
import { createLatest } from '../../../lib/latest'
import { messageOf } from '../../../lib/message-of'
import { endAll } from '../../../lib/end-all'
import { onEvent } from '../../../lib/page/on-event'
import { changerOf, createStore, type Store } from '../../../lib/store'
import { isWindowVisible, onWindowVisibilityChange } from '../../../lib/page/window-visibility'
import { refusalStatus } from '../../api/core'
import { trackArtifactPublished } from '../../lib/analytics'
import { sameArtifact } from '../../lib/artifacts/artifact-files'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { isOrgMode } from '../../lib/feature-flags'
import { textOf } from '../../lib/records'
import type { ArtifactAccessPayload } from '../../lib/sharing/access-form'
import { shareStateFingerprint, UNKNOWN_SHARE_STATE } from '../../lib/sharing/fingerprint'
import { artifacts, changeArtifacts } from '../data/artifacts'
import {
  initialState,
  publishedState,
  readState,
  recordFields,
  type PublishPhase,
  type PublishState,
} from './publication'
import { connectionRefs, publishRequestsFor } from './publish-requests'
import {
  codeOf,
  linkLeftLiveNotice,
  pendingIn,
  publishErrorText,
  publishFailureText,
  publishNotices,
} from './publish-texts'
import {
  logAccessChange,
  logAccessChangeFailed,
  logUnpublish,
  type ShareEntry,
} from './share-events'

export interface PublishController extends ShareEntry {
  readonly state: Store<PublishState>
  readonly orgMode: boolean
  readonly canPublish: boolean
  /** Also changes who can open it. Answers whether it was done; what kept it from that is in `error`. */
  readonly publish: (access: ArtifactAccessPayload) => Promise<boolean>
  /** Shows the newest version to those who can open it. */
  readonly update: () => Promise<boolean>
  /** Answers whether nobody can open it any more. */
  readonly unpublish: () => Promise<boolean>
  readonly activate: (md5: string) => Promise<boolean>
  readonly refresh: () => Promise<void>
  readonly loadVersions: () => Promise<void>
  readonly clearError: () => void
  /** Follows what others do with it, until the returned function is called. */
  readonly begin: () => () => void
}

/** @param entry where the person is, for the figures on how sharing is used */
export function createPublishController(
  artifact: ArtifactRecord,
  entry = 'viewer',
): PublishController {
  const orgMode = isOrgMode()
  const requests = publishRequestsFor(artifact, orgMode)
  const own = requests?.own
  const about = { artifact, entry }
  const state = createStore(initialState(artifact, orgMode))
  const set = changerOf(state)
  const t = sharedTranslator('artifacts')
  /** Begins with each question, and with each change. */
  const ask = createLatest()

  const tellLists = () => {
    const fields = recordFields(state.get())
    changeArtifacts((all) =>
      all.map((one) => (sameArtifact(one, artifact) ? { ...one, ...fields } : one)),
    )
  }
  const fingerprint = () => {
    const { publishedUrl, accessLoaded } = state.get()
    return publishedUrl && !accessLoaded ? UNKNOWN_SHARE_STATE : shareStateFingerprint(state.get())
  }
  const approved = () => connectionRefs(state.get().pendingDatasources)

  /** One change at a time. A failure leaves everything else as it was. */
  async function attempt(
    phase: PublishPhase,
    act: () => Promise<Partial<PublishState>>,
    failed: (error: unknown) => Partial<PublishState>,
  ): Promise<boolean> {
    if (state.get().phase !== 'idle') return false
    ask()
    set({ phase, error: '', notice: '' })
    try {
      set({ ...(await act()), phase: 'idle' })
      tellLists()
      return true
    } catch (error) {
      set({ ...failed(error), phase: 'idle' })
      // Whether it came to anything is known only by asking.
      void refresh()
      return false
    }
  }
  const needsApproval = (error: unknown): Partial<PublishState> =>
    codeOf(error) === 'datasource_approval_required' ? { pendingDatasources: pendingIn(error) } : {}

  async function refresh(): Promise<void> {
    if (!requests || state.get().phase !== 'idle') return
    const isLatest = ask()
    const [answer, pendingDatasources = []] = await Promise.all([requests.read(), own?.pending()])
    if (!isLatest()) return
    const now = answer && readState(answer, orgMode)
    const before = state.get()
    set({ pendingDatasources, ...(now ?? { accessLoadFailed: !before.accessLoaded }) })
    if (JSON.stringify(recordFields(before)) !== JSON.stringify(recordFields(state.get()))) {
      tellLists()
    }
  }

  async function loadVersions(): Promise<void> {
    const url = state.get().publishedUrl
    const versions = own && url ? await own.versions() : []
    if (state.get().publishedUrl === url) set({ versions })
  }

  const publish = async (access: ArtifactAccessPayload): Promise<boolean> => {
    if (!requests) return false
    const before = fingerprint()
    const isFirst = !state.get().publishedUrl
    return attempt(
      'publishing',
      async () => {
        const answer = await requests.publish(access, approved())
        if (!textOf(answer['url'])) throw new Error(t('publish.errors.noUrl'))
        const now = publishedState(answer, access, state.get())
        const after = shareStateFingerprint(now)
        if (isFirst) {
          const id = textOf(answer['report_id']) || textOf(answer['reportId']) || artifact.id
          trackArtifactPublished(id, now.accessMode)
        }
        logAccessChange(about, { before, after, reportId: now.reportId, access })
        return { ...now, notice: publishNotices(answer).join(' ') }
      },
      (error) => {
        logAccessChangeFailed(about, REASONS.get(codeOf(error)) ?? 'error')
        return { ...needsApproval(error), error: publishErrorText(error) }
      },
    )
  }

  const update = async (): Promise<boolean> => {
    if (!requests) return false
    return attempt(
      'updating',
      async () => {
        const answer = await requests.update(approved())
        return {
          modified: false,
          notice: publishNotices(answer).join(' '),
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
        return { notice, publishedUrl: '', reportId: '', linkOwnerRecorded: null, versions: [] }
      },
      (error) => ({ error: t('publish.errors.stopFailed', { message: said(error) }) }),
    )
    return isDone && state.get().notice === ''
  }

  const activate = async (md5: string): Promise<boolean> => {
    if (!own || !md5) return false
    const isDone = await attempt(
      'activating',
      () => own.activate(md5).then(() => ({})),
      (error) => ({ error: t('publish.errors.rollBackFailed', { message: said(error) }) }),
    )
    await Promise.all([refresh(), loadVersions()])
    return isDone
  }

  return {
    ...about,
    state,
    orgMode,
    canPublish: requests !== null,
    publish,
    update,
    unpublish,
    activate,
    refresh,
    loadVersions,
    clearError: () => set({ error: '' }),
    begin() {
      const look = () => {
        if (isWindowVisible()) void refresh()
      }
      /** Answers whether the lists know something else of it. */
      const follow = (): boolean => {
        const listed = artifacts.get().find((one) => sameArtifact(one, artifact))
        const { publishedUrl, modified, phase } = state.get()
        if (!listed || phase !== 'idle') return false
        if (listed.modified !== undefined && listed.modified !== modified) {
          set({ modified: listed.modified })
        }
        const url = listed.publishedUrl ?? ''
        if (url === publishedUrl) return false
        // Somebody shared it, or took it back, elsewhere. It counts as shared until the server denies it.
        if (url) set({ publishedUrl: url, accessLoaded: false, accessLoadFailed: false })
        return true
      }
      const ends = [
        ask,
        onEvent(window, 'focus', look),
        onWindowVisibilityChange(look),
        artifacts.subscribe(() => follow() && look()),
      ]
      follow()
      look()
      return endAll(ends)
    },
  }
}

const said = (error: unknown): string => messageOf(error) || `HTTP ${refusalStatus(error)}`

const REASONS = new Map([
  ['share_org_required', 'share_org_not_allowed'],
  ['artifact_owned_by_other_user', 'owned_by_other'],
])
