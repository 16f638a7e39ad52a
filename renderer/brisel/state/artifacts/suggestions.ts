/** What the agent changed in an open artifact for a comment, and what the person says to it. */
import { sharedTranslator, type PlainTextKey } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { readStored, writeStored } from '../../../lib/storage'
import { changerOf, createStore, type Store } from '../../../lib/store'
import {
  decideAgentRepair,
  discardAgentRepair,
  getAgentRepair,
  releaseAgentRepairs,
} from '../../api/artifact-repairs'
import type { Repair } from '../../api/artifact-workspace'
import { refusalStatus } from '../../api/core'
import { setCommentThreadStatus } from '../../api/publishing/comments'
import { commentsKeyOf } from '../../lib/artifacts/artifact-keys'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { confirm } from '../dialogs'
import { knownArtifact } from '../data/artifacts'
import { offerEarlierEntries } from './earlier-entries'
import type { Workspace } from './workspace'

export interface SuggestionState {
  /** The newest one, also after it was decided. */
  readonly repair: Repair | null
  readonly isPutAway: boolean
  readonly isBusy: boolean
  readonly error: string
  /** Another one, which kept the agent from beginning. */
  readonly blocker: Blocker | null
}

interface Blocker {
  readonly repairId: string
  /** The comment that it was made for. */
  readonly threadId: string
}

export interface Suggestions {
  readonly state: Store<SuggestionState>
  /** Shows what would change. */
  readonly view: () => Promise<void>
  readonly accept: () => Promise<void>
  readonly reject: () => Promise<void>
  readonly discard: () => Promise<void>
  readonly noteBlocker: (blocker: Blocker | null) => void
  readonly discardBlocker: () => Promise<void>
  /** The comment is settled, and what was begun for it with it. Answers what went wrong. */
  readonly release: (threadId: string) => Promise<string>
  readonly putAway: () => void
  /** Lasts until the returned function is called. */
  readonly begin: () => () => void
}

const OPENED = 'brisel.artifact.repair.autoOpened'
const MOST_OPENED = 20
const FIRST_LOOK_MS = 1200
const LOOK_AGAIN_MS = 2500
const AFTER_FAILURE_MS = 5000

/** Says whether it is the first time. Each opens by itself once. */
function noteOpened(id: string): boolean {
  const known = readStored(OPENED, 'sessionStorage')?.split(',').filter(Boolean) ?? []
  if (known.includes(id)) return false
  return writeStored(OPENED, [...known, id].slice(-MOST_OPENED).join(','), 'sessionStorage')
}

/** @param onChanged hears when the artifact has another version by a decision */
export function createSuggestions(
  artifact: ArtifactRecord,
  workspace: Workspace,
  onChanged: () => void,
): Suggestions {
  const t = sharedTranslator('artifacts')
  const state = createStore<SuggestionState>({
    repair: null,
    isPutAway: false,
    isBusy: false,
    error: '',
    blocker: null,
  })
  const set = changerOf(state)
  let timer: ReturnType<typeof setTimeout> | undefined
  let isOver = false

  /** Answers how soon to look again. */
  async function refresh(): Promise<number> {
    const { repair } = state.get()
    if (!repair) return 0
    const { repair: now, before, after } = await getAgentRepair(artifact, repair.id)
    if (state.get().repair?.id !== repair.id) return 0
    set({ repair: now ?? repair, error: '' })
    if (before && after) {
      noteOpened(repair.id)
      await workspace.catchUp()
      workspace.compare({ kind: 'agent', before, after })
    } else if (now?.status === 'no_change') {
      set({ error: t('workspace.agentNoChange') })
    } else if (now?.status === 'conflict') {
      set({ error: t('workspace.changedWhileAgent') })
      await workspace.load()
    }
    return now?.status === 'queued' ? LOOK_AGAIN_MS : 0
  }

  function lookIn(delay: number): void {
    clearTimeout(timer)
    if (delay === 0 || isOver) return
    timer = setTimeout(() => {
      refresh()
        .catch(() => AFTER_FAILURE_MS)
        .then(lookIn)
        .catch(() => {})
    }, delay)
  }

  /** What an opened or newly loaded artifact tells of it. */
  function take(repair: Repair | null): void {
    const known = state.get().repair
    if (repair?.id === known?.id && repair?.status === known?.status) {
      if (repair) set({ repair })
      return
    }
    set({ repair, isPutAway: false, error: '' })
    if (repair?.status === 'queued') lookIn(FIRST_LOOK_MS)
    const isFresh = repair?.status === 'ready' && !repair.superseded
    if (isFresh && noteOpened(repair.id)) void attempt('workspace.loadSuggestionFailed', refresh)
  }

  async function attempt(key: PlainTextKey<'artifacts'>, act: () => Promise<unknown>) {
    if (state.get().isBusy) return
    set({ isBusy: true, error: '' })
    try {
      await act()
    } catch (error) {
      set({ error: messageOf(error, t(key)) })
    }
    set({ isBusy: false })
  }

  /** It was decided. The artifact may be as it was before the change. */
  const settle = async (repair: Repair | null, isTakenBack: boolean) => {
    workspace.compare(null)
    if (state.get().repair?.id === repair?.id) set({ repair })
    await workspace.load()
    onChanged()
    const earlier = repair?.baseRevisionId
    if (isTakenBack && earlier) void offerEarlierEntries(artifact, earlier)
  }
  const decide = async (
    { id }: Repair,
    status: 'accepted' | 'rejected',
    headRevisionId: string | null,
  ) => {
    const repair = await decideAgentRepair(artifact, id, status, headRevisionId)
    await settle(repair, status === 'rejected')
  }
  /** False where it was not open any more: another window may have decided. */
  async function decideIfOpen(...decision: Parameters<typeof decide>): Promise<boolean> {
    const [{ id }] = decision
    try {
      await decide(...decision)
      return true
    } catch (error) {
      if (![404, 409].includes(refusalStatus(error))) throw error
      await workspace.load()
      const { repair } = state.get()
      if (repair?.id === id && repair.status === 'ready') throw error
      return false
    }
  }
  const tellGone = () => {
    workspace.compare(null)
    set({ error: t('workspace.suggestionClosed') })
  }
  const headId = () => workspace.state.get().source?.revision.id ?? null

  async function resolveThread(threadId: string): Promise<void> {
    if (!threadId) return
    const [kind = '', id = ''] = commentsKeyOf(knownArtifact(artifact)).split('/')
    await setCommentThreadStatus(kind, id, threadId, 'resolved').catch(() =>
      set({ error: t('body.resolveFailed') }),
    )
  }

  const discard = async (id: string | undefined) => {
    if (!id) return
    await confirm({
      title: t('viewer.discardTitle'),
      message: t('viewer.discardMessage'),
      confirmLabel: t('revisionBar.discard'),
      destructive: true,
      async act() {
        const repair = await discardAgentRepair(artifact, id)
        if (state.get().blocker?.repairId === id) set({ blocker: null })
        await settle(repair, repair?.status === 'discarded' && !repair.superseded)
      },
      failedText: t('viewer.discardFailed'),
    })
  }

  /** The change is not the last one any more, and what came since would go with it. */
  const rejectWithNewer = async (repair: Repair) => {
    const current = headId()
    if (!current) return
    await confirm({
      title: t('body.restoreTitle'),
      message: t('body.restoreMessage'),
      confirmLabel: t('body.restoreAnyway'),
      busyLabel: t('body.restoring'),
      destructive: true,
      act: () => decide(repair, 'rejected', current),
      failedText: t('body.restoreFailed'),
    })
  }

  return {
    state,
    view: () => attempt('viewer.openSuggestionFailed', refresh),
    accept: () =>
      attempt('body.acceptFailed', async () => {
        const { repair } = state.get()
        if (!repair || !(await decideIfOpen(repair, 'accepted', headId()))) return tellGone()
        await resolveThread(repair.commentThreadId ?? '')
      }),
    reject: () =>
      attempt('body.rejectFailed', async () => {
        const { repair } = state.get()
        if (!repair) return tellGone()
        try {
          if (!(await decideIfOpen(repair, 'rejected', null))) tellGone()
        } catch (error) {
          if (refusalStatus(error) !== 409) throw error
          await rejectWithNewer(repair)
        }
      }),
    discard: () => discard(state.get().repair?.id),
    noteBlocker: (blocker) => set({ blocker }),
    discardBlocker: () => discard(state.get().blocker?.repairId),
    async release(threadId) {
      if (!workspace.state.get().source) return ''
      try {
        const released = await releaseAgentRepairs(artifact, threadId)
        const ended = released.find(({ id }) => id === state.get().repair?.id)
        if (!ended) return ''
        set({ repair: ended })
        if (workspace.state.get().comparison?.kind === 'agent') workspace.compare(null)
        return ''
      } catch (error) {
        // Older servers hold nothing back for a comment.
        const isUnknown = [404, 405].includes(refusalStatus(error))
        return isUnknown ? '' : t('workspace.resolvedSuggestionOpen')
      }
    },
    putAway: () => set({ isPutAway: true, error: '' }),
    begin() {
      isOver = false
      let source = workspace.state.get().source
      const end = workspace.state.subscribe(() => {
        const now = workspace.state.get().source
        if (now === source) return
        source = now
        take(now?.repair ?? null)
      })
      return () => {
        end()
        isOver = true
        clearTimeout(timer)
      }
    },
  }
}
