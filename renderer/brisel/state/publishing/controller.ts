/** One artifact's publication while something shows it: what the server last confirmed, and changes. */
import { sharedTranslator } from '../../../lib/i18n'
import { createLatest } from '../../../lib/latest'
import { changerOf, createStore, type Store } from '../../../lib/store'
import { sameArtifact } from '../../lib/artifacts/artifact-files'
import type { Approval } from '../../api/publishing/publishing'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { isOrgMode } from '../../lib/feature-flags'
import { knownAudience } from '../../lib/sharing/audience'
import { changeArtifacts, knownArtifact, reloadArtifacts } from '../data/artifacts'
import { noteAudience } from './audiences'
import { followPublication } from './follow-publication'
import { initialState, readState, recordFields, type PublishState } from './publication'
import { publishRequestsFor } from './publish-requests'
import { said } from './publish-texts'
import { createShareActs, type Attempt, type NextAccess } from './share-acts'
import type { ShareEntry } from './share-events'

export interface PublishController extends ShareEntry {
  readonly state: Store<PublishState>
  readonly orgMode: boolean
  readonly canPublish: boolean
  /** Also changes who can open it. Answers whether it was done; what kept it from that is in `error`. */
  readonly publish: (access: NextAccess, approval?: Approval) => Promise<boolean>
  /** Shows the newest version to those who can open it. */
  readonly update: (approval?: Approval) => Promise<boolean>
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
    const now = recordFields(state.get())
    const audienceRead = orgMode && state.get().accessLoaded && knownAudience(now) !== null
    const fields = { ...now, ...(audienceRead && { audienceRead }) }
    changeArtifacts((all) =>
      all.map((one) => (sameArtifact(one, artifact) ? { ...one, ...fields } : one)),
    )
    // The list that is loaded next keeps it back again.
    if (audienceRead) noteAudience(knownArtifact(artifact), now)
  }

  const attempt: Attempt = async (phase, act, failed) => {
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

  const readNow = async (): Promise<PublishState> => {
    const answer = await requests?.read()
    const now = answer && readState(answer, orgMode)
    if (!now) throw new Error(t('publish.access.restrictedDesc'))
    return { ...state.get(), ...now }
  }
  const acts = createShareActs({ about, requests, state, attempt, readNow })
  /** What visitors see now is one more version. */
  const withVersions = (isDone: boolean): boolean => {
    if (isDone) void loadVersions()
    return isDone
  }

  return {
    ...about,
    state,
    orgMode,
    canPublish: requests !== null,
    async unpublish() {
      const isDone = await acts.unpublish()
      // One whose files are gone was listed for its page alone.
      if (isDone) void reloadArtifacts()
      return isDone
    },
    async publish(access, approval) {
      const isFirst = state.get().publishedUrl === ''
      const isDone = withVersions(await acts.publish(access, approval))
      // Some servers send the content along, and only they know.
      if (isDone && !isFirst && own) void refresh()
      return isDone
    },
    update: (approval) => acts.update(approval).then(withVersions),
    activate,
    refresh,
    loadVersions,
    clearError: () => set({ error: '' }),
    begin: () => followPublication(artifact, { state, orgMode, ask, refresh }),
  }
}
