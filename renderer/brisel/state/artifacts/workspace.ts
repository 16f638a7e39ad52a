/** The editable source of an open artifact: its versions, and what the person has changed in it. */
import { sharedTranslator, type PlainTextKey } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { changerOf, createStore, type Store } from '../../../lib/store'
import {
  currentRevisionOf,
  getArtifactRevision,
  listArtifactRevisions,
  restoreArtifactRevision,
  saveArtifactSource,
  type ArtifactSource,
  type Revision,
} from '../../api/artifact-workspace'
import { refusalStatus } from '../../api/core'
import { artifactUuid } from '../../lib/artifacts/artifact-keys'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { mergeSource } from '../../lib/artifacts/merge-source'
import { offerEarlierEntries } from './earlier-entries'
import { dropKeptDraft, keepDraft, readKeptDraft, type KeptDraft } from './kept-draft'
import { openSource, OWN, type ArtifactAccess } from './open-source'

export type WorkspaceStatus =
  | 'loading'
  | 'ready'
  /** There is nothing that can be edited. */
  | 'unsupported'
  | 'saving'
  | 'saved'
  /** Another version is in force. What was typed is still here, and goes onto it with the next load. */
  | 'conflict'

export interface Comparison {
  readonly kind: 'revision' | 'agent' | 'publish'
  /** Others see the version before, whose link is out. */
  readonly isUnshared?: boolean
  readonly before: Revision
  readonly after: Revision
}

export interface WorkspaceState {
  readonly status: WorkspaceStatus
  readonly source: ArtifactSource | null
  readonly draft: string
  /** What the next save expects to be in force. */
  readonly baseRevisionId: string
  /** Another version came from elsewhere while the person was writing. */
  readonly isBehind: boolean
  readonly comparison: Comparison | null
  readonly error: string
  readonly access: ArtifactAccess
}

export interface Workspace {
  readonly state: Store<WorkspaceState>
  readonly load: () => Promise<void>
  /** Takes over a version that was made elsewhere, such as in the chat, unless the person is writing. */
  readonly catchUp: () => Promise<void>
  readonly edit: (draft: string) => void
  /** Answers with the new version, or null where nothing was saved. */
  readonly save: (content?: string) => Promise<Revision | null>
  readonly discard: () => void
  readonly compareWith: (revisionId: string) => Promise<void>
  /** Shows what others would see. Answers whether there is a difference. */
  readonly reviewPublish: (
    beforeId: string,
    afterId: string,
    isUnshared: boolean,
  ) => Promise<boolean>
  readonly compare: (comparison: Comparison | null) => void
  readonly restore: (revisionId: string) => Promise<boolean>
  /** Writes down what is not saved, as the page may be about to go. */
  readonly keep: () => void
  /** Nothing that is still under way changes it any more. */
  readonly close: () => void
}

const EMPTY: WorkspaceState = {
  status: 'loading',
  source: null,
  draft: '',
  baseRevisionId: '',
  isBehind: false,
  comparison: null,
  error: '',
  access: OWN,
}

export const isDirty = ({ source, draft }: WorkspaceState): boolean =>
  source !== null && !source.binary && draft !== source.content

/** What was typed, on the version that is in force now. `from` is the one that it was typed into. */
function onNewest(
  { content, revisionId }: KeptDraft,
  from: string | null,
  source: ArtifactSource,
): Partial<WorkspaceState> {
  const isSame = revisionId === source.revision.id
  const draft = isSame ? content : from === null ? null : mergeSource(from, source.content, content)
  // Where nobody can tell what belongs together, the text goes above the other, which history keeps.
  return { draft: draft ?? content, status: draft === null ? 'conflict' : 'ready' }
}

/** @param onChanged hears of each new version that is made here */
export function createWorkspace(artifact: ArtifactRecord, onChanged: () => void): Workspace {
  const id = artifactUuid(artifact)
  const state = createStore(EMPTY)
  /** Answers to what was asked for before the last of these steps come too late. */
  let generation = 0
  let keepTimer: ReturnType<typeof setTimeout> | undefined
  const set = changerOf(state)
  const fail = (error: unknown, fallback: PlainTextKey<'artifacts'>) =>
    set({ status: 'ready', error: messageOf(error, sharedTranslator('artifacts')(fallback)) })

  async function contentOf(revisionId: string): Promise<string | null> {
    const { source } = state.get()
    if (source?.revision.id === revisionId) return source.content
    const revision = await getArtifactRevision(artifact, revisionId).catch(() => null)
    return revision?.content ?? null
  }

  const unsaved = (): KeptDraft | null => {
    const { draft, baseRevisionId } = state.get()
    return isDirty(state.get()) ? { content: draft, revisionId: baseRevisionId } : readKeptDraft(id)
  }

  async function draftFor(source: ArtifactSource): Promise<Partial<WorkspaceState>> {
    const written = source.binary ? null : unsaved()
    if (!written || written.content === source.content) {
      return { draft: source.content, status: 'ready' }
    }
    const isOld = written.revisionId !== source.revision.id
    const from = isOld ? await contentOf(written.revisionId) : null
    // Nobody waits with writing until this is done.
    if (unsaved()?.content !== written.content) return draftFor(source)
    return onNewest(written, from, source)
  }

  async function load(): Promise<void> {
    if (keepTimer !== undefined) keepNow()
    generation += 1
    const mine = generation
    set({ status: 'loading', error: '' })
    try {
      const { access, source } = await openSource(artifact)
      if (mine !== generation) return
      if (!source) return set({ ...EMPTY, access, status: 'unsupported' })
      const draft = await draftFor(source)
      if (mine !== generation) return
      const baseRevisionId = source.revision.id
      const { source: shown, comparison: open } = state.get()
      const comparison = shown?.revision.id === baseRevisionId ? open : null
      set({ access, comparison, isBehind: false, source, baseRevisionId, ...draft })
      keepNow()
    } catch (error) {
      if (mine !== generation) return
      fail(error, 'workspace.loadSourceFailed')
    }
  }

  /** Takes over a new version, unless the person has typed on meanwhile. */
  async function take(saved: ArtifactSource, sent: string): Promise<void> {
    const { draft, source } = state.get()
    const revisions = saved.revisions.length > 0 ? saved.revisions : (source?.revisions ?? [])
    const isSame = draft === sent
    if (isSame) dropKeptDraft(id)
    set({
      status: 'saved',
      source: { ...saved, revisions },
      draft: isSame ? saved.content : draft,
      baseRevisionId: saved.revision.id,
      isBehind: false,
    })
    onChanged()
    if (saved.revisions.length > 0) return
    const mine = generation
    const listed = await listArtifactRevisions(artifact, saved.path).catch(() => [])
    const { source: now } = state.get()
    if (mine === generation && now && listed.length > 0)
      set({ source: { ...now, revisions: listed } })
  }

  async function save(content = state.get().draft): Promise<Revision | null> {
    const { source, status, baseRevisionId } = state.get()
    if (!source || source.binary || status === 'saving') return null
    if (content === source.content && status !== 'conflict') return source.revision
    const mine = generation
    set({ status: 'saving', error: '' })
    const { path } = source
    const change = { content, path, summary: 'Edited artifact', expectedRevisionId: baseRevisionId }
    try {
      const saved = await saveArtifactSource(artifact, change)
      if (mine !== generation) return null
      await take(saved, content)
      return saved.revision
    } catch (error) {
      if (mine !== generation) return null
      const current = currentRevisionOf(error)
      if (current) set({ status: 'conflict' })
      else fail(error, 'workspace.saveFailed')
      return null
    }
  }

  const keepNow = () => {
    clearTimeout(keepTimer)
    keepTimer = undefined
    const { draft, baseRevisionId } = state.get()
    if (isDirty(state.get())) keepDraft(id, { content: draft, revisionId: baseRevisionId })
    else dropKeptDraft(id)
  }

  return {
    state,
    load,
    async catchUp() {
      const { source } = state.get()
      if (!source) return
      const mine = generation
      const [newest] = await listArtifactRevisions(artifact, source.path).catch(() => [])
      const { source: now, status } = state.get()
      const isKnown = !newest || newest.id === now?.revision.id
      if (mine !== generation || isKnown || status === 'saving') return
      if (isDirty(state.get())) set({ isBehind: true })
      else await load()
    },
    edit(draft) {
      const { status } = state.get()
      set({ draft, status: status === 'saved' ? 'ready' : status })
      clearTimeout(keepTimer)
      if (draft.length <= SHORT_TEXT) keepNow()
      else keepTimer = setTimeout(keepNow, KEEP_DELAY_MS)
    },
    save,
    discard() {
      const { source, status } = state.get()
      clearTimeout(keepTimer)
      keepTimer = undefined
      dropKeptDraft(id)
      set({ draft: source?.content ?? '', error: '', status: 'ready' })
      if (status === 'conflict') void load()
      else set({ baseRevisionId: source?.revision.id ?? '' })
    },
    async compareWith(revisionId) {
      const { source } = state.get()
      if (!source) return
      const mine = generation
      try {
        const [before, after] = await Promise.all([
          getArtifactRevision(artifact, revisionId),
          source.binary
            ? getArtifactRevision(artifact, source.revision.id)
            : { ...source.revision, path: source.path, content: source.content },
        ])
        if (mine !== generation || !before || !after) return
        set({ comparison: { kind: 'revision', before, after }, error: '' })
      } catch (error) {
        if (mine === generation) fail(error, 'workspace.loadRevisionFailed')
      }
    },
    async reviewPublish(beforeId, afterId, isUnshared) {
      if (beforeId === afterId) return false
      const { source } = state.get()
      const isInForce = () => state.get().source?.revision.id === afterId
      try {
        const [before, after] = await Promise.all(
          [beforeId, afterId].map((id) => getArtifactRevision(artifact, id)),
        )
        if (!isInForce() || !before || !after) return false
        // Two blank views would tell nobody what others don't see yet.
        if (source?.binary && !(before.contentUrl && after.contentUrl)) return false
        set({ comparison: { kind: 'publish', before, after, isUnshared }, error: '' })
        return true
      } catch (error) {
        if (isInForce()) fail(error, 'workspace.loadRevisionFailed')
        return false
      }
    },
    compare: (comparison) => set({ comparison }),
    async restore(revisionId) {
      // What was typed becomes a version of its own first, so that there is a way back to it.
      if (isDirty(state.get()) && !(await save())) return false
      const { source } = state.get()
      if (!source) return false
      const mine = generation
      set({ status: 'saving', error: '' })
      try {
        const restored = await restoreArtifactRevision(artifact, revisionId, source.revision.id)
        if (mine !== generation) return false
        await take(restored, state.get().draft)
        set({ comparison: null })
        void offerEarlierEntries(artifact, revisionId)
        return true
      } catch (error) {
        if (mine !== generation) return false
        fail(error, 'workspace.restoreFailed')
        if (refusalStatus(error) === 409) set({ status: 'conflict', comparison: null })
        return false
      }
    },
    keep: () => keepTimer !== undefined && keepNow(),
    close() {
      if (keepTimer !== undefined) keepNow()
      generation += 1
    },
  }
}

/** Longer ones take too long to be written down with each key. */
const SHORT_TEXT = 100_000
const KEEP_DELAY_MS = 250
