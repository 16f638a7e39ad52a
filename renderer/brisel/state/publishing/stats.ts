/** Who opened a published page, and whether that is written down. */
import { sharedTranslator, type PlainTextKey } from '../../../lib/i18n'
import { createLatest } from '../../../lib/latest'
import { messageOf } from '../../../lib/message-of'
import { changerOf, createStore, type Store } from '../../../lib/store'
import type { JsonRecord } from '../../../../shared/json'
import { refusalStatus } from '../../api/core'
import {
  deletePublishStats,
  fetchPublishStats,
  fetchPublishStatsViewer,
  publishTargetPath,
  setPublishTracking,
} from '../../api/publishing/publishing'
import {
  deleteWorkspaceStats,
  fetchWorkspaceStats,
  fetchWorkspaceStatsViewer,
  setWorkspaceStatsTracking,
} from '../../api/publishing/workspace-access'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { isOrgMode } from '../../lib/feature-flags'
import {
  readStats,
  readViewerDetail,
  type PublishStats,
  type ViewerDetail,
} from '../../lib/sharing/stats'
import { codeOf } from './publish-texts'

export interface StatsError {
  readonly status: number | null
  readonly code: string
  readonly message: string
}

/**
 * A falsy status becomes null, so readers have one value for "no status". The translated text for
 * the given key is handed to messageOf as the fallback.
 */
const errorOf = (
  error: unknown,
  otherwise: PlainTextKey<'artifacts'> = 'stats.errors.loadFailed',
): StatsError => ({
  status: refusalStatus(error) || null,
  code: codeOf(error),
  message: messageOf(error, sharedTranslator('artifacts')(otherwise)),
})

export interface OpenedViewer {
  readonly id: string
  readonly detail: ViewerDetail | null
  readonly error: StatsError | null
}

export interface StatsState {
  readonly data: PublishStats | null
  readonly loading: boolean
  readonly error: StatsError | null
  /** The switch was turned, and nobody has confirmed it yet. */
  readonly trackingBusy: boolean
  readonly deleting: boolean
  readonly viewer: OpenedViewer | null
}

export interface StatsController {
  readonly state: Store<StatsState>
  readonly reload: () => Promise<void>
  readonly setTracking: (tracking: boolean) => Promise<void>
  readonly openViewer: (id: string) => Promise<void>
  readonly closeViewer: () => void
  /** Answers whether they are gone. */
  readonly deleteAnalytics: () => Promise<boolean>
}

interface Requests {
  readonly load: () => Promise<JsonRecord>
  readonly viewer: (id: string) => Promise<JsonRecord>
  readonly track: (tracking: boolean) => Promise<unknown>
  readonly remove: () => Promise<unknown>
}

/**
 * Both branches offer the same four calls, so the controller need not know which API it talks to.
 * The mode and the target path are read once, when the controller is made; a later change of mode
 * does not reach a controller that exists.
 */
function requestsFor(artifact: ArtifactRecord): Requests {
  if (isOrgMode()) {
    return {
      load: () => fetchWorkspaceStats(artifact),
      viewer: (id) => fetchWorkspaceStatsViewer(artifact, id),
      track: (tracking) => setWorkspaceStatsTracking(artifact, tracking),
      remove: () => deleteWorkspaceStats(artifact),
    }
  }
  const path = publishTargetPath(artifact)
  return {
    load: () => fetchPublishStats(path),
    viewer: (id) => fetchPublishStatsViewer(path, id),
    track: (tracking) => setPublishTracking(path, tracking),
    remove: () => deletePublishStats(path),
  }
}

export function createPublishStats(artifact: ArtifactRecord): StatsController {
  const requests = requestsFor(artifact)
  const state = createStore<StatsState>({
    data: null,
    loading: false,
    error: null,
    trackingBusy: false,
    deleting: false,
    viewer: null,
  })
  const set = changerOf(state)
  const ask = createLatest()

  async function reload(): Promise<void> {
    // Two reloads can overlap, and the older answer may come last. Each takes its own check here,
    // and only the one that still passes it writes its result and ends the loading state.
    const isLatest = ask()
    set({ loading: true, error: null })
    // The result holds either data or error, not both. After a failed load the data key is absent,
    // so the numbers shown before stay in place beside the error.
    const answer = await requests.load().then(
      (record) => ({ data: readStats(record) }),
      (error: unknown) => ({ error: errorOf(error) }),
    )
    if (isLatest()) set({ ...answer, loading: false })
  }

  const showTracking = (tracking: boolean) => {
    // Reads the state anew instead of using a copy from before a request, so numbers that a reload
    // brought in the meantime are kept and only the tracking flag changes.
    const { data } = state.get()
    if (data) set({ data: { ...data, tracking } })
  }

  return {
    state,
    reload,
    async setTracking(tracking) {
      const { data, trackingBusy } = state.get()
      // Without loaded data there is no flag to turn, and a second turn is ignored while the first
      // is unconfirmed. This also keeps the value for going back unambiguous.
      if (!data || trackingBusy) return
      set({ trackingBusy: true, error: null })
      // The switch moves at once, before the server has answered; the catch below moves it back.
      showTracking(tracking)
      try {
        const answer = await requests.track(tracking)
        // The server's own boolean wins over what was asked for. If true was asked and the answer
        // says tracking is false, the switch ends on false; an answer without a boolean counts as
        // agreement.
        const told = (answer as { readonly tracking?: unknown } | null)?.tracking
        showTracking(typeof told === 'boolean' ? told : tracking)
      } catch (error) {
        // data was taken before the switch moved, so its flag is the old value. Turning false to
        // true and failing shows true for a moment, then false again with the error.
        showTracking(data.tracking)
        set({ error: errorOf(error, 'analytics.errors.saveFailed') })
      }
      set({ trackingBusy: false })
    },
    async openViewer(id) {
      // This object also marks the request. The comparison after the answer is by identity, so
      // closing the viewer, opening another, or opening the same id again makes a late answer drop
      // out.
      const opened: OpenedViewer = { id, detail: null, error: null }
      set({ viewer: opened })
      const answer = await requests.viewer(id).then(
        (record) => ({ detail: readViewerDetail(record) }),
        (error: unknown) => ({ error: errorOf(error) }),
      )
      if (state.get().viewer === opened) set({ viewer: { ...opened, ...answer } })
    },
    closeViewer: () => set({ viewer: null }),
    async deleteAnalytics() {
      // A second call during a running deletion sends nothing and answers false, which says
      // nothing about how the first one ends.
      if (state.get().deleting) return false
      set({ deleting: true, error: null })
      try {
        await requests.remove()
        // The opened viewer belongs to the deleted numbers, so it is closed before the fresh load.
        set({ viewer: null })
        // A refused load is caught inside reload and lands in the error field, so the answer here
        // is still true: the deletion itself went through. The deleting flag stays on until this
        // load is over.
        await reload()
        return true
      } catch (error) {
        set({ error: errorOf(error) })
        return false
      } finally {
        set({ deleting: false })
      }
    },
  }
}

// --- How failures read ------------------------------------------------------------------------

const FAILURES = {
  stats_owned_by_other_account: ['stats.errors.otherAccount', false],
  stats_unavailable: ['stats.errors.unavailable', false],
  publish_credential_missing: ['stats.errors.reconnect', false],
  publish_credential_rejected: ['stats.errors.reconnect', false],
  stats_temporarily_unavailable: ['stats.errors.temporarilyUnavailable', true],
} as const

const isKnownFailure = (code: string): code is keyof typeof FAILURES => code in FAILURES

export interface StatsFailureReading {
  readonly message: string
  /** Whether it can be worth to ask again. */
  readonly retry: boolean
}

export function statsFailureOf({ status, code, message }: StatsError): StatsFailureReading {
  // A known code decides before the status is looked at, and brings its own text and its own word
  // on retrying.
  if (isKnownFailure(code)) {
    const [key, retry] = FAILURES[code]
    return { message: sharedTranslator('artifacts')(key), retry }
  }
  // A 403 is final only when it carries a specific code. With status 403 and an empty code or
  // permission_denied, retry is true; with another unknown code it is false. A 402 is never worth
  // a retry here, and other statuses are, null included.
  const isForbidden = status === 403 && code !== '' && code !== 'permission_denied'
  return { message, retry: status !== 402 && !isForbidden }
}

/** These are about the switch, not about what is shown. */
export const isSaveFailure = ({ code }: StatsError): boolean =>
  code === 'credits_required' || code === 'tracking_off'
